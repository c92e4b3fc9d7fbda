<?xml version="1.0" encoding="UTF-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:output method="html" encoding="UTF-8"/>
  <xsl:variable name="compressed" select="false()"/>

  <!-- Certificates in the older form have no style sheet of their own. -->
  <xsl:template match="/sicklist_2007 | /sicklist">
    <html>
      <head>
        <title>MEDICINSKT UNDERLAG</title>
        <style>
          body, td { font: 10pt "Open Sans", sans-serif }
          body { max-width: 760px; margin: 8px 16px }
          .title { font-size: 12pt; font-weight: bold }
          .header, .header250, .header400 { font-weight: bold }
          .part { width: 100%; margin-top: 6px; border: 1px solid #999; border-spacing: 4px 1px; break-inside: avoid }
          .text { white-space: pre-wrap; overflow-wrap: anywhere; min-height: 1.3em }
        </style>
      </head>
      <body>
        <div class="title">MEDICINSKT UNDERLAG</div>
        <div>- för bedömning av rätt till sjukpenning och eventuellt behov av rehabilitering</div>
        <xsl:call-template name="item">
          <xsl:with-param name="title">1. Smittskydd</xsl:with-param>
          <xsl:with-param name="filled" select="sml = 1"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="sml = 1"/>
              <xsl:with-param name="caption">Avstängning enligt SmL på grund av smitta</xsl:with-param></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">2. Diagnos/diagnoser för sjukdom/symtom som orsakar nedsatt arbetsförmåga</xsl:with-param>
          <xsl:with-param name="filled" select="diagnos/text != '' or diagnos/@nr != ''"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="diagnos/text"/></div>
            <div>Diagnoskod enligt ICD 10 (Huvuddiagnos): <xsl:value-of select="diagnos/@nr"/></div>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">3. Anamnes för aktuell sjukdom</xsl:with-param>
          <xsl:with-param name="filled" select="anamnes != ''"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="anamnes"/></div>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">4. Status och objektiva undersökningsfynd på organnivå (funktionsnedsättning)</xsl:with-param>
          <xsl:with-param name="filled" select="normalize-space(status)"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="status/text"/></div>
            <xsl:call-template name="box"><xsl:with-param name="on" select="status/uppgifterbaseras/personligkontakt != ''"/>
              <xsl:with-param name="caption">Personlig kontakt</xsl:with-param>
              <xsl:with-param name="value" select="status/uppgifterbaseras/personligkontakt"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="status/uppgifterbaseras/telefonkontakt != ''"/>
              <xsl:with-param name="caption">Telefonkontakt</xsl:with-param>
              <xsl:with-param name="value" select="status/uppgifterbaseras/telefonkontakt"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="status/uppgifterbaseras/journaluppgifter != ''"/>
              <xsl:with-param name="caption">Journaluppgifter</xsl:with-param>
              <xsl:with-param name="value" select="status/uppgifterbaseras/journaluppgifter"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="status/uppgifterbaseras/annat != ''"/>
              <xsl:with-param name="caption">Annat se p. 13</xsl:with-param>
              <xsl:with-param name="value" select="status/uppgifterbaseras/annat"/></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">5. Hur begränsar sjukdomen patientens förmåga/aktivitet på individnivå? (aktivitetsbegränsning)</xsl:with-param>
          <xsl:with-param name="filled" select="begransning != ''"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="begransning"/></div>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">6. Föreskrift - behandling eller åtgärd som är nödvändig för att förmågan ska kunna återställas</xsl:with-param>
          <xsl:with-param name="filled" select="foreskrift/*/@checked = 1"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/foljaordination/@checked = 1"/>
              <xsl:with-param name="caption">Given ordination</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/foljaordination/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/polikliniskkontakt/@checked = 1"/>
              <xsl:with-param name="caption">Fortsatt poliklinisk kontakt</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/polikliniskkontakt/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/undvikabelastning/@checked = 1"/>
              <xsl:with-param name="caption">Undvika viss belastning</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/undvikabelastning/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/besokaarbetsplats/@checked = 1"/>
              <xsl:with-param name="caption">Besöka arbetsplatsen</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/besokaarbetsplats/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/atgardsjukvard/@checked = 1"/>
              <xsl:with-param name="caption">Väntar på åtgärd inom sjukvården</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/atgardsjukvard/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/atgardannan/@checked = 1"/>
              <xsl:with-param name="caption">Väntar på annan åtgärd</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/atgardannan/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="foreskrift/ovrigt/@checked = 1"/>
              <xsl:with-param name="caption">Övrigt</xsl:with-param>
              <xsl:with-param name="value" select="foreskrift/ovrigt/text"/></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">7. Är arbetslivsinriktad rehabilitering aktuell?</xsl:with-param>
          <xsl:with-param name="filled" select="rehab &gt; 0 or companyhealthcare = 1"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="rehab = 1"/>
              <xsl:with-param name="caption">Ja</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="rehab = 2"/>
              <xsl:with-param name="caption">Nej</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="rehab = 3"/>
              <xsl:with-param name="caption">Går inte att bedöma</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="companyhealthcare = 1"/>
              <xsl:with-param name="caption">Patienten behöver få kontakt med företagshälsovård</xsl:with-param></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">8. Jag bedömer patientens arbetsförmåga i förhållande till</xsl:with-param>
          <xsl:with-param name="filled" select="medbed/arbetsstatus &gt; 0 or medbed/formaga/*/@datefrom != ''"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/arbetsstatus = 1"/>
              <xsl:with-param name="caption">nuvarande arbete</xsl:with-param>
              <xsl:with-param name="value" select="medbed/text"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/arbetsstatus = 2"/>
              <xsl:with-param name="caption">arbetslöshet - att söka och kunna utföra arbete som är normalt förekommande på arbetsmarknaden</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/arbetsstatus = 3"/>
              <xsl:with-param name="caption">föräldraledighet med föräldrapenning - att vårda sitt barn</xsl:with-param></xsl:call-template>
            <div class="header">Jag bedömer att patientens arbetsförmåga är</div>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/formaga/nedsatt25/@datefrom != ''"/>
              <xsl:with-param name="caption">nedsatt med 1/4</xsl:with-param>
              <xsl:with-param name="value" select="concat(medbed/formaga/nedsatt25/@datefrom, ' - ', medbed/formaga/nedsatt25/@datetom)"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/formaga/nedsatt50/@datefrom != ''"/>
              <xsl:with-param name="caption">nedsatt med hälften</xsl:with-param>
              <xsl:with-param name="value" select="concat(medbed/formaga/nedsatt50/@datefrom, ' - ', medbed/formaga/nedsatt50/@datetom)"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/formaga/nedsatt75/@datefrom != ''"/>
              <xsl:with-param name="caption">nedsatt med 3/4</xsl:with-param>
              <xsl:with-param name="value" select="concat(medbed/formaga/nedsatt75/@datefrom, ' - ', medbed/formaga/nedsatt75/@datetom)"/></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="medbed/formaga/nedsatt100/@datefrom != ''"/>
              <xsl:with-param name="caption">helt nedsatt</xsl:with-param>
              <xsl:with-param name="value" select="concat(medbed/formaga/nedsatt100/@datefrom, ' - ', medbed/formaga/nedsatt100/@datetom)"/></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">9. Jag bedömer att patientens arbetsförmåga är nedsatt längre tid än den som de försäkringsmedicinska riktlinjerna anger</xsl:with-param>
          <xsl:with-param name="filled" select="workcapacity != ''"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="workcapacity"/></div>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">10. Prognos - kommer patienten att få tillbaka sin arbetsförmåga i nuvarande arbete? (Gäller inte arbetslösa)</xsl:with-param>
          <xsl:with-param name="filled" select="prognos &gt; 0"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="prognos = 1"/>
              <xsl:with-param name="caption">Ja</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="prognos = 2"/>
              <xsl:with-param name="caption">Ja, delvis</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="prognos = 3"/>
              <xsl:with-param name="caption">Nej</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="prognos = 4"/>
              <xsl:with-param name="caption">Går inte att bedöma</xsl:with-param></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">11. Kan resor till och från arbetet med annat färdsätt än det patienten normalt använder göra det möjligt för patienten att återgå i arbete?</xsl:with-param>
          <xsl:with-param name="filled" select="resor &gt; 0"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="resor = 1"/>
              <xsl:with-param name="caption">Ja</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="resor = 2"/>
              <xsl:with-param name="caption">Nej</xsl:with-param></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">12. Jag vill ha kontakt med Försäkringskassan</xsl:with-param>
          <xsl:with-param name="filled" select="kontakt &gt; 0"/>
          <xsl:with-param name="body">
            <xsl:call-template name="box"><xsl:with-param name="on" select="kontakt = 1"/>
              <xsl:with-param name="caption">Ja</xsl:with-param></xsl:call-template>
            <xsl:call-template name="box"><xsl:with-param name="on" select="kontakt = 2"/>
              <xsl:with-param name="caption">Nej</xsl:with-param></xsl:call-template>
          </xsl:with-param>
        </xsl:call-template>
        <xsl:call-template name="item">
          <xsl:with-param name="title">13. Övriga upplysningar</xsl:with-param>
          <xsl:with-param name="filled" select="ovrigt != ''"/>
          <xsl:with-param name="body">
            <div class="text"><xsl:value-of select="ovrigt"/></div>
          </xsl:with-param>
        </xsl:call-template>
      </body>
    </html>
  </xsl:template>

  <xsl:template name="item">
    <xsl:param name="title"/>
    <xsl:param name="filled"/>
    <xsl:param name="body"/>
    <xsl:if test="$filled or not($compressed)">
      <table class="part">
        <tr><td><span class="header"><xsl:value-of select="$title"/></span></td></tr>
        <tr><td><xsl:copy-of select="$body"/></td></tr>
      </table>
    </xsl:if>
  </xsl:template>

  <xsl:template name="box">
    <xsl:param name="on"/>
    <xsl:param name="caption"/>
    <xsl:param name="value"/>
    <xsl:choose>
      <xsl:when test="$on">
        <div class="text">☒ <xsl:value-of select="$caption"/><xsl:if test="string($value)">: <xsl:value-of select="$value"/></xsl:if></div>
      </xsl:when>
      <xsl:when test="not($compressed)"><div class="text">☐ <xsl:value-of select="$caption"/></div></xsl:when>
    </xsl:choose>
  </xsl:template>
</xsl:stylesheet>
