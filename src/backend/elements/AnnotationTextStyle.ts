import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import {
  TEXT_STYLE_SETTINGS_JSON_VERSION,
  validateAndMigrateVersionedJSON,
} from "#backend/elements/annotations/versionedJson.ts";
import type { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { TextStyleSettings, type TextStyleSettingsProps } from "#common/text/TextStyleSettings.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { DefinitionElement, type DefinitionElementProps } from "./DefinitionElement.ts";
import type { OnElementInsertArg, OnElementUpdateArg } from "./Element.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

export interface AnnotationTextStyleProps extends DefinitionElementProps {
  description?: string;
  /** Versioned JSON with `TextStyleSettingsProps`. Without it, or with `null`, the style has the default settings. */
  settings?: string | null;
}

export interface AnnotationTextStyleCreateArgs {
  readonly definitionModelId: Id64String;
  readonly name: string;
  readonly description?: string;
  readonly settings?: TextStyleSettingsProps;
}

/** How texts look that refer to it. */
export class AnnotationTextStyle extends DefinitionElement {
  static override readonly className: string = "AnnotationTextStyle";
  declare description?: string;
  settings: TextStyleSettings;

  constructor(props: AnnotationTextStyleProps, varnix: VarnixDb) {
    super(props, varnix);
    this.settings = TextStyleSettings.fromJSON(readSettings(props.settings));
  }

  static createCode(varnix: VarnixDb, definitionModelId: Id64String, name: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.annotationTextStyle, definitionModelId, name);
  }

  /** A new style that isn't written yet. */
  static create(varnix: VarnixDb, arg: AnnotationTextStyleCreateArgs): AnnotationTextStyle {
    const { definitionModelId, name, description, settings } = arg;
    const props: AnnotationTextStyleProps = {
      classFullName: this.classFullName,
      model: definitionModelId,
      code: this.createCode(varnix, definitionModelId, name).toJSON(),
      ...(description !== undefined && { description }),
      ...(settings && { settings: writeSettings(settings) }),
    };
    return new this(props, varnix);
  }

  override toJSON(): AnnotationTextStyleProps {
    const props: AnnotationTextStyleProps = super.toJSON();
    props.settings = writeSettings(this.settings.toJSON());
    return props;
  }

  /**
   * Writes the style back, and has the texts that refer to it look like that. In a shared model, these are the ones whose
   * lock is held; the others follow when they are next written.
   */
  override update(txnOrDb: EditTxn | VarnixDb): void {
    super.update(txnOrDb);
    const txn = EditTxn.from(txnOrDb);
    for (const className of ["TextAnnotation2d", "TextAnnotation3d"]) {
      const ids = txn.varnix.withQueryReader(
        `SELECT EntoInstanceId FROM FundoCore.${className} WHERE DefaultTextStyle.Id=:id`,
        (reader) => Array.from(reader, ([id]) => String(id)),
        new QueryBinder().bindId("id", this.id),
      );
      // Their geometry is made again whenever their style is written.
      for (const id of ids)
        if (txn.varnix.locks.holdsExclusiveLock(id))
          txn.updateElement({ id, defaultTextStyle: { id: this.id } } as Partial<ElementProps>);
    }
  }

  /** Throws when texts can't be drawn with the settings of a record. */
  static validateSettings({ settings }: Partial<AnnotationTextStyleProps>): void {
    const data = readSettings(settings);
    const errors = data ? TextStyleSettings.fromJSON(data).getValidationErrors() : [];
    if (errors.length > 0) throw new Error(`Invalid AnnotationTextStyle settings: ${errors.join(", ")}`);
  }

  static override onInsert(arg: OnElementInsertArg): void {
    super.onInsert(arg);
    this.validateSettings(arg.props);
  }

  static override onUpdate(arg: OnElementUpdateArg): void {
    super.onUpdate(arg);
    this.validateSettings(arg.props);
  }

  /** A copy in another model takes the files of its font along. */
  static override async onCloned(
    context: VarnixElementCloneContext,
    sourceProps: ElementProps,
    targetProps: ElementProps,
  ): Promise<void> {
    await super.onCloned(context, sourceProps, targetProps);
    if (!context.isBetweenVarnixs) return;
    const { font } = TextStyleSettings.fromJSON(readSettings((sourceProps as AnnotationTextStyleProps).settings));
    const files = context.sourceDb.fonts
      .queryEmbeddedFontFiles()
      .filter(({ type, faces }) => type === font.type && faces.some(({ familyName }) => familyName === font.name));
    await Promise.all(files.map((file) => context.targetDb.fonts.embedFontFile({ file })));
  }

  /** The style of the target for one of the source: its copy, or else one of the same name. "0" when there is none. */
  static async remapTextStyleId(styleId: Id64String, context: VarnixElementCloneContext): Promise<Id64String> {
    const mapped = Id64.isValidId64(styleId) ? context.findTargetElementId(styleId) : Id64.invalid;
    if (Id64.isValidId64(mapped) || !context.isBetweenVarnixs) return mapped;
    const style = context.sourceDb.elements.tryGetElement(styleId, AnnotationTextStyle);
    if (!style) return Id64.invalid;
    return context.targetDb.withQueryReader(
      "SELECT EntoInstanceId FROM FundoCore.AnnotationTextStyle WHERE CodeValue=:name LIMIT 1",
      (reader) => (reader.step() ? String(reader.current[0]) : Id64.invalid),
      new QueryBinder().bindString("name", style.code.value),
    );
  }
}

function readSettings(text: string | null | undefined): TextStyleSettingsProps | undefined {
  return validateAndMigrateVersionedJSON<TextStyleSettingsProps>(
    text,
    TEXT_STYLE_SETTINGS_JSON_VERSION,
    ({ data }) => data,
  )?.data;
}

function writeSettings(data: TextStyleSettingsProps): string {
  return JSON.stringify({ version: TEXT_STYLE_SETTINGS_JSON_VERSION, data });
}
