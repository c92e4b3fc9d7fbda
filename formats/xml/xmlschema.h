#pragma once

// What is wrong with a document, in the validator's words; empty when the schema accepts it. Fails when the schema is none.
QString ValidateXML(const QByteArray &document, const QByteArray &schema);
