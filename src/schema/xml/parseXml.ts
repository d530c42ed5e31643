import { SaxesParser } from "saxes";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { XmlDocument, XmlElement } from "./XmlElement.ts";

/**
 * Reads an XML text into memory. Of entities it knows the five of XML itself and character numbers: others, which a
 * document could define, are refused. So is whatever is not well-formed, with its line and column.
 */
export function parseXml(text: string): XmlDocument {
  const document = new XmlDocument(text);
  const parser = new SaxesParser();
  /** The elements that are open, the innermost last. */
  const path: XmlElement[] = [];
  let current: XmlElement | undefined;

  parser.on("opentagstart", ({ name, attributes }) => {
    // The parser stands behind the name. It adds the attributes as it comes to them, as texts without namespaces.
    const start = text.lastIndexOf("<", parser.position - 1);
    const element = new XmlElement(name, attributes as Record<string, string>, start);
    if (current === undefined) document.documentElement = element;
    else {
      // The text before the first child is only its indentation.
      if (current.children.length === 0) current.textContent = "";
      current.appendChild(element);
    }
    path.push(element);
    current = element;
  });
  const addText = (part: string) => {
    if (current !== undefined && current.children.length === 0) current.textContent += part;
  };
  parser.on("text", addText);
  parser.on("cdata", addText);
  parser.on("closetag", () => {
    path.pop();
    current = path.at(-1);
  });

  try {
    parser.write(text).close();
  } catch (error) {
    const fault = error instanceof Error ? error.message.replace(/^\d+:\d+: /, "") : error;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidSchemaXML,
      `The text is not well-formed XML: ${fault} (line ${parser.line}, column ${parser.column})`,
    );
  }
  return document;
}
