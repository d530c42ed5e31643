/**
 * An element of an XML document in memory: attributes, and either text or child elements.
 * It is as much of a document model as schemas need, in every process.
 */
export class XmlElement {
  readonly tagName: string;
  /** Values by name, in the order in which they are written. The object has no prototype. */
  readonly attributes: Record<string, string>;
  readonly children: XmlElement[] = [];
  /** The text between the tags, without that of the children. */
  textContent = "";

  /** Where the element begins in the text that it was read from; `undefined` for one that was made. */
  readonly position: number | undefined;

  constructor(tagName: string, attributes: Record<string, string> = Object.create(null), position?: number) {
    this.tagName = tagName;
    this.attributes = attributes;
    this.position = position;
  }

  getAttribute(name: string): string | undefined {
    return this.attributes[name];
  }

  setAttribute(name: string, value: string): void {
    this.attributes[name] = value;
  }

  appendChild(child: XmlElement): XmlElement {
    this.children.push(child);
    return child;
  }

  /** The element as text, each child on a line of its own. */
  toString(indent = ""): string {
    const parts: string[] = [];
    this.write(parts, indent);
    return parts.join("");
  }

  private write(parts: string[], indent: string): void {
    parts.push(indent, "<", this.tagName);
    for (const [name, value] of Object.entries(this.attributes)) parts.push(" ", name, '="', escapeXml(value), '"');
    const text = escapeXml(this.textContent);
    if (this.children.length === 0) {
      if (text === "") parts.push("/>");
      else parts.push(">", text, "</", this.tagName, ">");
      return;
    }
    parts.push(">", text, "\n");
    for (const child of this.children) {
      child.write(parts, `${indent}  `);
      parts.push("\n");
    }
    parts.push(indent, "</", this.tagName, ">");
  }
}

/** Makes the elements of one document, and writes it out once its root is set. */
export class XmlDocument {
  documentElement?: XmlElement;
  /** What the document was read from; empty for one that was made. */
  readonly source: string;

  constructor(source = "") {
    this.source = source;
  }

  /** "line 3, column 7", both from 1 on, for a position in the source. */
  describePosition(position = 0): string {
    const before = this.source.slice(0, position).split(/\r\n?|\n/);
    return `line ${before.length}, column ${(before.at(-1)?.length ?? 0) + 1}`;
  }

  createElement(tagName: string): XmlElement {
    return new XmlElement(tagName);
  }

  toString(): string {
    const root = this.documentElement === undefined ? "" : `${this.documentElement}\n`;
    return `<?xml version="1.0" encoding="UTF-8"?>\n${root}`;
  }
}

const entities: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/**
 * Escapes a text for an element or an attribute. Line breaks and tabs travel as numbers, since a reader turns
 * them into blanks in attributes, and so does the mark of a lost character, which a reader takes for its own loss.
 * What XML cannot carry at all is refused rather than lost.
 */
function escapeXml(text: string): string {
  return text.replace(/[&<>"\p{Cc}\p{Cs}\ufffd-\uffff]/gu, (character) => {
    const entity = entities[character];
    if (entity !== undefined) return entity;
    const code = character.charCodeAt(0);
    if ("\t\n\r\ufffd".includes(character) || (code >= 0x7f && code < 0xa0)) return `&#${code};`;
    throw new RangeError(`The character U+${code.toString(16).padStart(4, "0")} cannot be written as XML.`);
  });
}
