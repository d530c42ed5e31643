/*
 * Ties the classes of information models to kinds of partition. `insert` on a class writes a
 * partition below a subject and then the model that details it, under the class that `insert` was
 * called on. The `InsertModel` annotation narrows the shared function's type, so callers here
 * can't pass its plan projection flag.
 */
import {
  DefinitionPartition,
  DocumentPartition,
  GroupInformationPartition,
  InformationRecordPartition,
  SheetIndexPartition,
} from "#backend/elements/InformationPartitionElement.ts";
import { type InsertModel, insertWithPartition } from "./insertWithPartition.ts";
import { Model } from "./Model.ts";

/** Holds information, as opposed to things in the world. */
export class InformationModel extends Model {
  static override readonly className: string = "InformationModel";
}

/** Holds what other elements use: styles, categories, types. */
export class DefinitionModel extends InformationModel {
  static override readonly className: string = "DefinitionModel";
  /**
   * Call it on the class, as in `DefinitionModel.insert(txn, subject, "Definitions")`: the name of
   * the model's class comes from `this`.
   */
  static readonly insert: InsertModel = insertWithPartition(DefinitionPartition);
}

export class DocumentListModel extends InformationModel {
  static override readonly className: string = "DocumentListModel";
  static readonly insert: InsertModel = insertWithPartition(DocumentPartition);
}

export class SheetIndexModel extends InformationModel {
  static override readonly className: string = "SheetIndexModel";
  static readonly insert: InsertModel = insertWithPartition(SheetIndexPartition);
}

export class InformationRecordModel extends InformationModel {
  static override readonly className: string = "InformationRecordModel";
  static readonly insert: InsertModel = insertWithPartition(InformationRecordPartition);
}

/**
 * Has no `insert` of its own. The table of sub-models names this class for group partitions, which
 * lets in `GroupModel` below it.
 */
export class GroupInformationModel extends InformationModel {
  static override readonly className: string = "GroupInformationModel";
}

/** Holds groups that belong to no domain. */
export class GroupModel extends GroupInformationModel {
  static override readonly className: string = "GroupModel";
  static readonly insert: InsertModel = insertWithPartition(GroupInformationPartition);
}
