/*
 * Stores the components of line styles as file properties and the styles themselves as definition
 * elements. Saving a component gives it an id, and a style or compound refers to it by that id and
 * its type, so the parts have to be written before the whole. The helpers take a transaction or a
 * database, and `EditTxn.from` makes a transaction to write with out of either. Styles for simple
 * patterns skip the first step, as they name a built-in code instead of a saved component.
 */
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { LinePixels } from "#common/symbology/LinePixels.ts";
import {
  LineStyleComponentType as ComponentType,
  type CompoundProps,
  type LineStyleComponent,
  type LineStyleProps,
  lineCodeOf,
  type PointSymbolProps,
  type RasterImageProps,
  type StrokePatternProps,
  type StrokePointProps,
  LineStyleFlags as StyleFlags,
} from "#common/symbology/LineStyleDefinitionProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type DefinitionElementProps, GeometryPart, LineStyle } from "./DefinitionElement.ts";

type TxnOrDb = EditTxn | VarnixDb;

const namespace = "qvf_LStyle";

/** Writes a component under a free id of its kind. */
function saveComponent(txnOrDb: TxnOrDb, name: string, text: string | undefined, bytes?: Uint8Array): number {
  const txn = EditTxn.from(txnOrDb);
  // The id is free only within this namespace and name. A stroke pattern and a compound can both
  // have the same number, which is why `compType` must go along with `compId`.
  const id = txn.varnix.queryNextAvailableFileProperty({ namespace, name });
  txn.saveFileProperty({ namespace, name, id }, text, bytes);
  return id;
}

/** Makes line styles and what they are made of. */
const Utils = {
  createStrokePatternComponent(txnOrDb: TxnOrDb, props: StrokePatternProps): LineStyleComponent {
    const compId = saveComponent(txnOrDb, "LineCodeV1", JSON.stringify(props));
    return { compId, compType: ComponentType.StrokePattern };
  },

  /** Fills in the box of the symbol from its geometry part, unless the record has one. */
  createPointSymbolComponent(txnOrDb: TxnOrDb, props: PointSymbolProps): LineStyleComponent {
    const { baseX, baseY, baseZ, sizeX, sizeY, sizeZ } = props;
    // Tests for truthy values, so zeros count as missing: a record with six zeros is filled in,
    // while one with just `baseX: 1` is left as it is.
    if (![baseX, baseY, baseZ, sizeX, sizeY, sizeZ].some((value) => value)) {
      const { varnix } = EditTxn.from(txnOrDb);
      // The part has to be in the database by now, since its box is read from there. This must
      // also come before the save below, or the stored JSON would lack the box.
      const { low, high } = varnix.elements.getElement(props.geomPartId, GeometryPart).bbox;
      Object.assign(props, { baseX: low.x, baseY: low.y, baseZ: low.z, sizeX: high.x, sizeY: high.y, sizeZ: high.z });
    }
    const compId = saveComponent(txnOrDb, "PointSymV1", JSON.stringify(props));
    return { compId, compType: ComponentType.PointSymbol };
  },

  createStrokePointComponent(txnOrDb: TxnOrDb, props: StrokePointProps): LineStyleComponent {
    const compId = saveComponent(txnOrDb, "LinePointV1", JSON.stringify(props));
    return { compId, compType: ComponentType.StrokePoint };
  },

  createCompoundComponent(txnOrDb: TxnOrDb, props: CompoundProps): LineStyleComponent {
    const compId = saveComponent(txnOrDb, "CompoundV1", JSON.stringify(props));
    return { compId, compType: ComponentType.Compound };
  },

  /** Sets `imageId` in the record. */
  createRasterComponent(txnOrDb: TxnOrDb, props: RasterImageProps, image: Uint8Array): LineStyleComponent {
    // The image is saved first, as bytes without text, because its id has to be in the JSON that
    // the next line stores.
    props.imageId = saveComponent(txnOrDb, "RasterImageV1", undefined, image);
    const compId = saveComponent(txnOrDb, "RasterComponentV1", JSON.stringify(props));
    return { compId, compType: ComponentType.RasterImage };
  },

  /** Writes a line style and returns its id. Sets `flags` in the record when it has none. */
  createStyle(txnOrDb: TxnOrDb, scopeModelId: Id64String, name: string, props: LineStyleProps): Id64String {
    const txn = EditTxn.from(txnOrDb);
    // Replaces only a missing value, so flags of 0 stay. The record of the caller is changed, not
    // a copy.
    props.flags ??= StyleFlags.NoSnap;
    return txn.insertElement<DefinitionElementProps & { data: string }>({
      classFullName: LineStyle.classFullName,
      model: scopeModelId,
      code: LineStyle.createCode(txn.varnix, scopeModelId, name),
      data: JSON.stringify(props),
    });
  },

  /** The line style of a simple pattern, which the model gets unless it has it. */
  getOrCreateLinePixelsStyle(
    varnix: VarnixDb,
    scopeModelId: Id64String,
    linePixels: LinePixels,
    txn?: EditTxn,
  ): Id64String {
    const compId = lineCodeOf(linePixels);
    // Compared with undefined rather than tested for truth, so that a code of 0 wouldn't be
    // refused.
    if (compId === undefined) throw new VarnixError(VarnixStatus.BadArg, "Invalid LinePixels");
    // The name is the key by which the style is found again: code 3 gives
    // "LinePixelsCodeNumber-3". With another format, styles already stored would be missed and
    // made a second time.
    const name = `LinePixelsCodeNumber-${compId}`;
    const known = Utils.queryStyle(varnix, scopeModelId, name);
    return known ?? Utils.createStyle(txn ?? varnix, scopeModelId, name, { compId, compType: ComponentType.Internal });
  },

  queryStyle(varnix: VarnixDb, scopeModelId: Id64String, name: string): Id64String | undefined {
    // Builds the code just as `createStyle` does, from the model and the name, so the two have to
    // change together. Undefined means that the model has no such style.
    return varnix.elements.tryGetElementProps({ code: LineStyle.createCode(varnix, scopeModelId, name) })?.id;
  },
} as const;

/** Everything about the definitions of line styles under one name. */
export const LineStyleDefinition = { ComponentType, StyleFlags, Utils } as const;
