const jsonBase = "https://corvane.com/json_schemas/ento";

/** The texts by which a document says which form of the schema specification it follows. */
export const EntoSchemaNamespaceUris = {
  /** A schema's `$schema` is this, the read and the write digit of the specification, and "entoschema". */
  SCHEMAURL_JSON_BASE: jsonBase,
  SCHEMAURL3_2_JSON: `${jsonBase}/32/entoschema`,
  /** The `$schema` of an item that is written on its own. */
  SCHEMAITEMURL3_2: `${jsonBase}/32/schemaitem`,
  /** A schema element's `xmlns` is this, a point, the read version, a point and the write version. */
  SCHEMAURL_XML_BASE: "https://corvane.com/schemas/EntoXml",
  SCHEMAURL3_2_XML: "https://corvane.com/schemas/EntoXml.3.2",
} as const;

/** The version of the schema specification that a document declares. */
export interface EntoSpecVersion {
  readonly readVersion?: number;
  readonly writeVersion?: number;
}

/** The newest version of the specification that this library reads in full, and the one that it writes. */
export const currentEntoSpecVersion = { readVersion: 3, writeVersion: 2 } as const;

/** Whether a document follows a newer specification than ours. One without a full version does not. */
export function isEntoSpecVersionNewer(version: EntoSpecVersion | undefined): boolean {
  if (version?.readVersion === undefined || version.writeVersion === undefined) return false;
  const current = currentEntoSpecVersion;
  return (
    version.readVersion > current.readVersion ||
    (version.readVersion === current.readVersion && version.writeVersion > current.writeVersion)
  );
}
