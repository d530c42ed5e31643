import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { FieldFormatOptions } from "./formatFieldValue.ts";
import { TextBlockComponent, type TextBlockComponentProps } from "./TextBlockComponent.ts";

/** Whose property a field shows. */
export interface FieldPropertyHost {
  readonly elementId: Id64String;
  /** The class that has the property: the element's own, a base of it, or that of one of its aspects. */
  readonly schemaName: string;
  readonly className: string;
}

/** Leads to a value: the property, then members of structs and positions in arrays. Negative ones count from the end. */
export interface FieldPropertyPath {
  readonly propertyName: string;
  readonly accessors?: readonly (string | number)[];
}

export interface FieldRunProps extends TextBlockComponentProps {
  readonly type: "field";
  readonly propertyHost: FieldPropertyHost;
  readonly propertyPath: FieldPropertyPath;
  readonly formatOptions?: FieldFormatOptions | undefined;
  readonly cachedContent?: string;
}

/** Shows the value of a property, and follows it when it changes. */
export class FieldRun extends TextBlockComponent {
  /** Shown in place of a value that there isn't. */
  static readonly invalidContentIndicator = "####";

  readonly type = "field";
  propertyHost: FieldPropertyHost;
  readonly propertyPath: FieldPropertyPath;
  readonly formatOptions: FieldFormatOptions | undefined;
  private _cachedContent: string;

  constructor(props: Omit<FieldRunProps, "type">) {
    super(props);
    const { elementId, schemaName, className } = props.propertyHost;
    this.propertyHost = { elementId: Id64.fromJSON(elementId), schemaName, className };
    this.propertyPath = props.propertyPath;
    this.formatOptions = props.formatOptions;
    this._cachedContent = props.cachedContent ?? FieldRun.invalidContentIndicator;
  }

  static create(props: Omit<FieldRunProps, "type">): FieldRun {
    return new FieldRun(props);
  }

  /** The value as it was last computed. */
  get cachedContent(): string {
    return this._cachedContent;
  }

  setCachedContent(text: string): void {
    this._cachedContent = text;
  }

  override get isEmpty(): boolean {
    return this.stringify() === "";
  }

  override stringify(): string {
    return this.cachedContent;
  }

  override clone(): FieldRun {
    return new FieldRun(this.toJSON());
  }

  override toJSON(): FieldRunProps {
    const { type, propertyHost, propertyPath, formatOptions, cachedContent } = this;
    return {
      ...super.toJSON(),
      type,
      propertyHost,
      propertyPath,
      ...(formatOptions && { formatOptions }),
      cachedContent,
    };
  }
}
