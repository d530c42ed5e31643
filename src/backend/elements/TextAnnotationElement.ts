/*
 * Gives drawn elements in 2d and 3d a text, a default style for it and the geometry of its
 * letters. `withText` adds the same behaviour to both base classes; records hold the text as
 * versioned JSON, elements hold it as plain props. Before a write, fields get their present values
 * and missing geometry is made from the result, in that order. After the write, the element is
 * linked to the elements that its fields show, so that their later changes come back through
 * `onAllInputsHandledArg`. Copies have their references mapped to the target in `onCloned`.
 */
import type { DependencyArg } from "#backend/db/classes/BehaviorClass.ts";
import type { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { getElementGeometryBuilderParams } from "#backend/elements/annotations/getElementGeometryBuilderParams.ts";
import { doUpdateFields, updateLiveFields } from "#backend/elements/annotations/updateFields.ts";
import {
  TEXT_ANNOTATION_JSON_VERSION,
  validateAndMigrateVersionedJSON,
} from "#backend/elements/annotations/versionedJson.ts";
import { Code, type CodeProps } from "#common/element/Code.ts";
import type {
  ElementProps,
  GeometricElement2dProps,
  GeometricElement3dProps,
  GeometricElementProps,
} from "#common/element/ElementProps.ts";
import type { Placement2dProps } from "#common/element/Placement2d.ts";
import type { Placement3dProps } from "#common/element/Placement3d.ts";
import { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
import { TextAnnotation, type TextAnnotationProps } from "#common/text/TextAnnotation.ts";
import { traverseTextBlockComponent } from "#common/text/TextBlock.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { AnnotationTextStyle } from "./AnnotationTextStyle.ts";
import type { OnElementInsertArg, OnElementUpdateArg, OnElementWrittenArg } from "./Element.ts";
import { ElementDrivesTextAnnotation } from "./ElementDrivesTextAnnotation.ts";
import type { GeometricElement } from "./GeometricElement.ts";
import { GraphicalElement2d } from "./GeometricElement2d.ts";
import { GraphicalElement3d } from "./GeometricElement3d.ts";
import type { ITextAnnotation, TextBlockAndId } from "./ITextAnnotation.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

/** Names the style that an annotation's text has unless it says something else. */
export class TextAnnotationUsesTextStyleByDefault extends RelatedElement {
  static readonly classFullName = "FundoCore:TextAnnotationUsesTextStyleByDefault";

  constructor(textStyleId: Id64String, relClassName: string = TextAnnotationUsesTextStyleByDefault.classFullName) {
    super({ id: textStyleId, relClassName });
  }
}

/** What records of annotations have, whatever their dimension. */
interface AnnotationMembers {
  /** Versioned JSON with `TextAnnotationProps`. */
  textAnnotationData?: string | null;
  defaultTextStyle?: RelatedElementProps;
}
export type TextAnnotation2dProps = GeometricElement2dProps & AnnotationMembers;
export type TextAnnotation3dProps = GeometricElement3dProps & AnnotationMembers;
/**
 * One shape for both dimensions, so that the helpers below needn't know which one they handle.
 */
type AnnotationRecord = GeometricElementProps & AnnotationMembers & { placement?: Placement2dProps | Placement3dProps };

export interface TextAnnotationCreateArgs<Placement> {
  /**
   * Without it the record gets no text, and then no geometry is made for it either.
   */
  readonly textAnnotationProps?: TextAnnotationProps;
  readonly defaultTextStyleId?: Id64String;
  readonly placement: Placement;
  readonly model: Id64String;
  readonly category: Id64String;
  readonly code?: CodeProps;
}

// biome-ignore lint/suspicious/noExplicitAny: only classes whose constructors take this can be extended like here
type ElementConstructor = new (...args: any[]) => GeometricElement;
/**
 * The static hooks that `withText` overrides. A plain constructor type doesn't have them, so calls
 * such as `super.onInsert` wouldn't compile without this.
 */
type ElementBehavior = Pick<typeof GeometricElement, "onInsert" | "onUpdate" | "onAllInputsHandledArg" | "onCloned">;

/** Extends a class of elements by a text: drawings and space have annotations alike. */
function withText<BaseClass extends ElementConstructor & ElementBehavior>(Base: BaseClass) {
  return class extends Base implements ITextAnnotation {
    defaultTextStyle?: TextAnnotationUsesTextStyleByDefault;
    /**
     * Plain props, from which `getAnnotation` builds an object at each call. Whoever changes that
     * object hands it back through `setAnnotation`, as `updateTextBlocks` does.
     */
    private annotationProps: TextAnnotationProps | undefined;

    // biome-ignore lint/suspicious/noExplicitAny: as above
    constructor(...args: any[]) {
      super(...args);
      // TypeScript wants `any[]` as the parameters of a mixin's constructor, so the record has to
      // be picked out as the first argument.
      const [props] = args as [AnnotationMembers];
      this.defaultTextStyle = readDefaultStyle(props);
      this.annotationProps = readAnnotation(props.textAnnotationData);
    }

    getAnnotation(): TextAnnotation | undefined {
      return this.annotationProps && TextAnnotation.fromJSON(this.annotationProps);
    }

    /** Without an annotation, the element has no text any more. */
    setAnnotation(annotation: TextAnnotation | undefined): void {
      this.annotationProps = annotation?.toJSON();
    }

    /**
     * The list has one entry or none. Its `id` is undefined because there is no second block to
     * tell it from.
     */
    getTextBlocks(): readonly TextBlockAndId[] {
      const annotation = this.getAnnotation();
      return annotation ? [{ textBlock: annotation.textBlock, id: undefined }] : [];
    }

    /**
     * Takes the first entry only, matching what `getTextBlocks` returns. The rest of the
     * annotation stays as it is; without an annotation there is nothing to put the block into,
     * hence the error.
     */
    updateTextBlocks([changed]: readonly TextBlockAndId[]): void {
      const annotation = this.getAnnotation();
      if (!annotation) throw new Error("Text annotation element has no text");
      annotation.textBlock = changed.textBlock;
      this.setAnnotation(annotation);
    }

    override toJSON(): AnnotationRecord {
      const { defaultTextStyle, annotationProps } = this;
      // Geometry from the base class is set aside and made anew below, because the text or the
      // style may have changed since it was built.
      const { elementGeometryBuilderParams: _geometry, ...record }: AnnotationRecord = super.toJSON();
      // `annotationProps` alone decides about the text, so an earlier one can't come back after
      // `setAnnotation(undefined)`.
      delete record.textAnnotationData;
      // This has to come before `createGeometry`, which reads the style from `record`.
      if (defaultTextStyle) record.defaultTextStyle = defaultTextStyle.toJSON();
      if (!annotationProps) return record;
      return {
        ...record,
        textAnnotationData: writeAnnotation(annotationProps),
        elementGeometryBuilderParams: createGeometry(record, this.varnix, annotationProps),
      };
    }

    /**
     * The elements that fields show are named only inside the text, so the whole block is walked
     * to find them. Parts without a host are passed over.
     */
    override collectReferenceIds(referenceIds: EntityReferenceSet): void {
      super.collectReferenceIds(referenceIds);
      for (const { textBlock } of this.getTextBlocks())
        for (const { child } of traverseTextBlockComponent(textBlock)) {
          const hostId = ElementDrivesTextAnnotation.hostOf(child);
          if (hostId !== undefined) referenceIds.addElement(hostId);
        }
    }

    /** Gives a record its geometry when it has a text and no geometry yet. */
    static validateVersionAndUpdateGeometry({ props, varnix }: { props: AnnotationRecord; varnix: VarnixDb }): void {
      fillGeometry(props, varnix);
    }

    static override onInsert(arg: OnElementInsertArg): void {
      super.onInsert(arg);
      const props = arg.props as AnnotationRecord;
      // Fields come first: when their values change the text, given geometry is dropped, and the
      // next step then builds it from the new text.
      fillFields(props, arg.varnix);
      fillGeometry(props, arg.varnix);
    }

    static override onUpdate(arg: OnElementUpdateArg): void {
      super.onUpdate(arg);
      fillChangedGeometry(arg);
    }

    static onWritten(arg: OnElementWrittenArg): void {
      followFields(arg);
    }

    /**
     * The way back from a changed host: the fields of the annotation `elId` are updated within the
     * transaction that the call brings along.
     */
    static override onAllInputsHandledArg({ elId, indirectEditTxn }: DependencyArg): void {
      doUpdateFields(indirectEditTxn, elId);
    }

    /** Makes the text of a copy refer to copies. */
    static override async onCloned(
      context: VarnixElementCloneContext,
      sourceProps: ElementProps,
      targetProps: ElementProps,
    ): Promise<void> {
      await super.onCloned(context, sourceProps, targetProps);
      // The fields are remapped in a temporary element made from the source's record, and its text
      // then replaces the one in the target's record. `targetProps` is changed in place, since the
      // caller inserts that same object.
      const source = new this(sourceProps, context.sourceDb);
      ElementDrivesTextAnnotation.remapFields(source, context);
      const target = targetProps as AnnotationRecord;
      const annotation = source.getAnnotation();
      if (annotation) target.textAnnotationData = writeAnnotation(annotation.toJSON());
      else delete target.textAnnotationData;
      // A missing style goes in as the invalid id. If no valid id comes out, the reference is
      // removed below, so that the copy doesn't keep an id that means something only in the
      // source.
      const styleId = await AnnotationTextStyle.remapTextStyleId(source.defaultTextStyle?.id ?? Id64.invalid, context);
      if (Id64.isValidId64(styleId))
        target.defaultTextStyle = new TextAnnotationUsesTextStyleByDefault(styleId).toJSON();
      else delete target.defaultTextStyle;
    }
  };
}

/** A text in a drawing or on a sheet. */
export class TextAnnotation2d extends withText(GraphicalElement2d) {
  static override readonly className: string = "TextAnnotation2d";

  /**
   * Narrows the `any[]` of the mixin to the arguments that are really needed.
   */
  constructor(props: TextAnnotation2dProps, varnix: VarnixDb) {
    super(props, varnix);
  }

  /** Returns a new annotation that isn't written yet. */
  static create(varnix: VarnixDb, arg: TextAnnotationCreateArgs<Placement2dProps>): TextAnnotation2d {
    // The placement is added here and not in `createRecord`, because its type is what differs
    // between 2d and 3d.
    return new this({ ...createRecord(this.classFullName, arg), placement: arg.placement }, varnix);
  }
}

/** A text in space. */
export class TextAnnotation3d extends withText(GraphicalElement3d) {
  static override readonly className: string = "TextAnnotation3d";

  constructor(props: TextAnnotation3dProps, varnix: VarnixDb) {
    super(props, varnix);
  }

  /** Returns a new annotation that isn't written yet. */
  static create(varnix: VarnixDb, arg: TextAnnotationCreateArgs<Placement3dProps>): TextAnnotation3d {
    return new this({ ...createRecord(this.classFullName, arg), placement: arg.placement }, varnix);
  }
}

/**
 * Takes the text out of the wrapper that `writeAnnotation` puts around it. The callback hands
 * `data` on unchanged. The result may be undefined, and the callers test for that.
 */
function readAnnotation(text: string | null | undefined): TextAnnotationProps | undefined {
  return validateAndMigrateVersionedJSON<TextAnnotationProps>(text, TEXT_ANNOTATION_JSON_VERSION, ({ data }) => data)
    ?.data;
}

/**
 * Wraps the text as `{ version, data }`, so that a reader can tell which form the data has.
 */
function writeAnnotation(data: TextAnnotationProps): string {
  return JSON.stringify({ version: TEXT_ANNOTATION_JSON_VERSION, data });
}

/**
 * An id that isn't valid counts as no style, which lets the rest of the code test for undefined
 * alone.
 */
function readDefaultStyle({ defaultTextStyle }: AnnotationMembers): TextAnnotationUsesTextStyleByDefault | undefined {
  const id = RelatedElement.idFromJson(defaultTextStyle);
  return Id64.isValidId64(id) ? new TextAnnotationUsesTextStyleByDefault(id) : undefined;
}

function createRecord(
  classFullName: string,
  arg: TextAnnotationCreateArgs<unknown>,
): GeometricElementProps & AnnotationMembers {
  // Spreading undefined adds no key, so a text or style that isn't given is absent from the record
  // rather than present and empty. Without a code, the element gets an empty one.
  const { textAnnotationProps, defaultTextStyleId, model, category, code = Code.createEmpty() } = arg;
  return {
    classFullName,
    model,
    category,
    code,
    ...(textAnnotationProps && { textAnnotationData: writeAnnotation(textAnnotationProps) }),
    ...(defaultTextStyleId && {
      defaultTextStyle: new TextAnnotationUsesTextStyleByDefault(defaultTextStyleId).toJSON(),
    }),
  };
}

/**
 * Needs a complete record: model, category, placement and style all go into the geometry. That is
 * why an update is merged with the stored record before it gets here.
 */
function createGeometry(
  { model, category, placement, defaultTextStyle }: AnnotationRecord,
  varnix: VarnixDb,
  annotation: TextAnnotationProps,
) {
  const styleId = RelatedElement.idFromJson(defaultTextStyle);
  return getElementGeometryBuilderParams(
    varnix,
    RelatedElement.idFromJson(model),
    RelatedElement.idFromJson(category),
    placement,
    annotation,
    Id64.isValidId64(styleId) ? styleId : "",
  );
}

/** Updates the fields of a text that is being written with the present values of their elements. */
function fillFields(props: Partial<AnnotationRecord>, varnix: VarnixDb): void {
  const stored = readAnnotation(props.textAnnotationData);
  const annotation = stored && TextAnnotation.fromJSON(stored);
  // Without a text, or when no field got a new value, the record stays untouched, with any
  // geometry that it brought along.
  if (!annotation || !updateLiveFields(annotation.textBlock, varnix)) return;
  props.textAnnotationData = writeAnnotation(annotation.toJSON());
  // It was made of the old texts.
  delete props.elementGeometryBuilderParams;
}

/**
 * Changes the record in place. Geometry that is already there is kept, so a caller can supply its
 * own.
 */
function fillGeometry(props: AnnotationRecord, varnix: VarnixDb): void {
  const annotation = readAnnotation(props.textAnnotationData);
  if (annotation && !props.elementGeometryBuilderParams)
    props.elementGeometryBuilderParams = createGeometry(props, varnix, annotation);
}

/** Records of updates may name only what changes. */
function fillChangedGeometry({ props, varnix, id }: OnElementUpdateArg): void {
  const changes = props as Partial<AnnotationRecord>;
  // The letters go with the text.
  if (changes.textAnnotationData === null) Object.assign(changes, { geom: null });
  // This may delete given geometry that no longer fits the text, so the check for given geometry
  // has to follow it.
  fillFields(changes, varnix);
  if (changes.elementGeometryBuilderParams) return;
  // An update such as `{ id, userLabel }` has neither a text nor a style and ends here. One with
  // only a new style goes on, since the same letters may look different. A text of null falls
  // through to the style; if there is one, `fillGeometry` still finds no text and makes nothing.
  if ((changes.textAnnotationData ?? changes.defaultTextStyle) === undefined) return;
  // The changes are spread last and win over what is stored. A new style alone is thus drawn with
  // the stored text, and a new text alone with the stored style and placement.
  const record = { ...varnix.elements.getElementProps<AnnotationRecord>(id), ...changes };
  fillGeometry(record, varnix);
  // Only the geometry goes back into the update; the other stored values were needed just to build
  // it.
  if (record.elementGeometryBuilderParams) changes.elementGeometryBuilderParams = record.elementGeometryBuilderParams;
}

/** Notifies an annotation of changes to the elements that its fields show, from the moment that it is written. */
function followFields({ varnix, props, id }: OnElementWrittenArg): void {
  const { textAnnotationData } = props as Partial<AnnotationRecord>;
  // Undefined means that the write didn't touch the text, so its links stay as they are. Null goes
  // on and passes an empty list of blocks, as there are no fields left to follow.
  if (textAnnotationData === undefined) return;
  const annotation = readAnnotation(textAnnotationData);
  const textBlocks = annotation ? [TextAnnotation.fromJSON(annotation).textBlock] : [];
  ElementDrivesTextAnnotation.updateFieldDependencies(varnix, id, textBlocks);
}
