<?xml version="1.0" encoding="UTF-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:import href="ZRKSickListXSL2007_1"/>
  <xsl:output method="html" encoding="UTF-8"/>
  <xsl:variable name="compressed" select="true()"/>
</xsl:stylesheet>
