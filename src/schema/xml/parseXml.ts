import { SaxesParser } from "saxes";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { XmlDocument, XmlElement } from "./XmlElement.ts";

/** Documents of schemas need some ten levels. Thousands would exhaust the stack of recursive code. */
const deepestLevel = 200;

/** What a decoder leaves in place of bytes that it can't read. */
const lostCharacter = "\ufffd";

/**
 * Reads an XML text into memory. Of entities it knows the five of XML itself and character numbers: others, which a
 * document could define, are refused. So is whatever is not well-formed or was saved in another encoding than the one
 * that it was read in, with its line and column.
 */
export function parseXml(text: string): XmlDocument {
  const document = new XmlDocument(text);
  const lost = text.indexOf(lostCharacter);
  if (lost >= 0) throw invalid("it has to be saved as UTF-8", document.describePosition(lost));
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
    if (path.push(element) > deepestLevel) parser.fail(`elements lie in each other more than ${deepestLevel} deep.`);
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
    throw invalid(fault, `line ${parser.line}, column ${parser.column}`);
  }
  return document;
}

function invalid(fault: unknown, place: string): EntoSchemaError {
  return new EntoSchemaError(EntoSchemaStatus.InvalidSchemaXML, `The XML cannot be read: ${fault} (${place})`);
}
