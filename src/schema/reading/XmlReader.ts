import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoSchemaNamespaceUris, type EntoSpecVersion } from "#schema/SchemaNamespaces.ts";
import type { XmlDocument, XmlElement } from "#schema/xml/XmlElement.ts";
import { AbstractParser } from "./AbstractParser.ts";

const namespace = new RegExp(`^${RegExp.escape(EntoSchemaNamespaceUris.SCHEMAURL_XML_BASE)}\\.([0-9]+)\\.([0-9]+)$`);

/** What the XML parser builds on: names relative to the document, values of attributes, and places of errors. */
export abstract class XmlReader extends AbstractParser<XmlElement> {
  readonly specVersion: EntoSpecVersion | undefined;
  private readonly document: XmlDocument;
  protected readonly root: XmlElement;
  protected readonly schemaName: string;
  protected readonly schemaAlias: string;
  protected readonly schemaVersion: string;
  /** The names of the schemas that are referred to, by alias in lower case. */
  protected readonly referenceNames = new Map<string, string>();
  /** What an error is about that doesn't come with a place of its own. */
  protected culprit: XmlElement | undefined;

  constructor(document: XmlDocument) {
    super();
    this.document = document;
    this.root = document.documentElement ?? document.createElement("");
    this.schemaName = this.root.getAttribute("schemaName") ?? "";
    this.schemaAlias = this.root.getAttribute("alias") ?? "";
    this.schemaVersion = this.root.getAttribute("version") ?? "";
    this.specVersion = XmlReader.parseXmlNamespace(this.root.getAttribute("xmlns") ?? "");
  }

  /** The version of the specification that a namespace names: the last two numbers of "...EntoXml.3.2". */
  static parseXmlNamespace(text: string): EntoSpecVersion | undefined {
    const versions = namespace.exec(text);
    return versions === null ? undefined : { readVersion: Number(versions[1]), writeVersion: Number(versions[2]) };
  }

  /** Fails because of an element. */
  protected fail(element: XmlElement, message: string): never {
    this.culprit = element;
    throw invalid(message);
  }

  /** Adds the member `place` to an error: where in the document it came up. */
  override locateError(error: unknown, place?: XmlElement): unknown {
    if (!(error instanceof CorvaneError) || "place" in error) return error;
    const element = this.culprit ?? place ?? this.root;
    const schema = this.schemaName && `schema ${this.schemaName}, `;
    return Object.assign(error, { place: schema + this.document.describePosition(element.position) });
  }

  /** The full name of an item that the document names "Item" or "alias:Item"; an empty name means none. */
  protected getQualifiedTypeName(typedName: string): string {
    if (typedName === "") return "";
    const parts = typedName.split(":");
    if (parts.length !== 2) return `${this.schemaName}.${typedName}`;
    const alias = parts[0].toLowerCase();
    const schemaName = alias === this.schemaAlias.toLowerCase() ? this.schemaName : this.referenceNames.get(alias);
    if (schemaName === undefined) throw invalid(`No valid schema found for alias ${parts[0]}`);
    return `${schemaName}.${parts[1]}`;
  }

  /** The full name of the current item. */
  protected get itemName(): string {
    return `${this.schemaName}.${this.currentItem}`;
  }

  /** The text of an attribute that an item can't do without. */
  protected requireAttribute(item: XmlElement, name: string, type: string): string {
    return (
      item.getAttribute(name) ??
      this.fail(item, `The ${type} ${this.itemName} is missing the required '${name}' attribute.`)
    );
  }

  /** The number of an attribute; `undefined` when the attribute is absent or empty. */
  protected getOptionalFloatAttribute(item: XmlElement, name: string, type: string): number | undefined {
    const text = item.getAttribute(name);
    return text ? this.parseNumber(item, text, name, `${type} ${this.itemName}`) : undefined;
  }

  protected parseNumber(
    element: XmlElement,
    text: string,
    name: string,
    owner: string,
    parse = Number.parseFloat,
  ): number {
    const value = parse(text);
    if (Number.isNaN(value))
      this.fail(element, `The ${owner} has an invalid '${name}' attribute. It should be a numeric value.`);
    return value;
  }

  protected parseBoolean(element: XmlElement, text: string, name: string): boolean {
    const value = text.toLowerCase();
    if (value !== "true" && value !== "false")
      this.fail(
        element,
        `The ${element.tagName} in ${this.itemName} has an invalid '${name}' attribute. It should be either "true" or "false".`,
      );
    return value === "true";
  }
}

/** Tags are compared without regard to case. */
export function hasTag({ tagName }: XmlElement, wanted: string): boolean {
  return tagName === wanted || (tagName.length === wanted.length && tagName.toLowerCase() === wanted.toLowerCase());
}

export function findChild(element: XmlElement, tagName: string): XmlElement | undefined {
  return element.children.find((child) => hasTag(child, tagName));
}

export function getElementChildrenByTagName(element: XmlElement, tagName: string): XmlElement[] {
  return element.children.filter((child) => hasTag(child, tagName));
}

export function parseWhole(text: string): number {
  return Number.parseInt(text, 10);
}

function invalid(message: string): EntoSchemaError {
  return new EntoSchemaError(EntoSchemaStatus.InvalidSchemaXML, message);
}
