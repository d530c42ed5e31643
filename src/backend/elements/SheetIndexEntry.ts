import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { InformationReferenceElement } from "./InformationReferenceElement.ts";

export interface SheetIndexEntryProps extends ElementProps {
  /** Entries are listed from the lowest to the highest. */
  entryPriority?: number;
}

/** What it takes to make an entry. */
export interface SheetIndexEntryArg {
  readonly sheetIndexModelId: Id64String;
  /** The sheet index, or a folder in it. */
  readonly parentId: Id64String;
  readonly name: string;
  readonly priority: number;
}

export interface SheetIndexEntryCreateArg extends SheetIndexEntryArg {
  readonly varnix: VarnixDb;
}

/** A line in a list of sheets. */
export class SheetIndexEntry extends InformationReferenceElement {
  static override readonly className: string = "SheetIndexEntry";
  declare entryPriority?: number;

  /** The record of a new entry. Its name is the only one of its folder. */
  static createProps(arg: SheetIndexEntryCreateArg): SheetIndexEntryProps {
    const { varnix, sheetIndexModelId, parentId, name, priority } = arg;
    const isInFolder = varnix.elements.getElement(parentId) instanceof SheetIndexFolder;
    const relClassName = `FundoCore:${isInFolder ? "SheetIndexFolder" : "SheetIndex"}OwnsEntries`;
    return {
      classFullName: this.classFullName,
      model: sheetIndexModelId,
      parent: { id: parentId, relClassName },
      code: this.makeCode(varnix, FundoCodeSpec.sheetIndexEntry, parentId, name),
      entryPriority: priority,
    };
  }
}

export class SheetIndexFolder extends SheetIndexEntry {
  static override readonly className: string = "SheetIndexFolder";

  /** A new folder that isn't written yet. */
  static create(arg: SheetIndexEntryCreateArg): SheetIndexFolder {
    return new this(this.createProps(arg), arg.varnix);
  }

  /** Writes a new folder and returns its id. */
  static insert(txn: EditTxn, arg: SheetIndexEntryArg): Id64String;
  static insert(arg: SheetIndexEntryCreateArg): Id64String;
  static insert(txnOrArg: EditTxn | SheetIndexEntryCreateArg, arg?: SheetIndexEntryArg): Id64String {
    const txn = txnOrArg instanceof EditTxn ? txnOrArg : txnOrArg.varnix.implicitTxn;
    const { sheetIndexModelId, parentId, name, priority } = arg ?? (txnOrArg as SheetIndexEntryCreateArg);
    return this.create({ varnix: txn.varnix, sheetIndexModelId, parentId, name, priority }).insert(txn);
  }
}
