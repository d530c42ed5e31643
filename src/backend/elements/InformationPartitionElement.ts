/*
 * Defines a base class for partitions and eight subclasses that differ from it only in
 * `className`. They inherit the static `createCode`, which uses one code spec for all of them and
 * the subject as scope. A physical and a document partition of one subject therefore get the same
 * code when they are given the same name.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { InformationContentElement } from "./InformationReferenceElement.ts";

/** A part of what there is to say about a subject. A model of one kind has the details. */
export class InformationPartitionElement extends InformationContentElement {
  /**
   * Typed as `string` on purpose: without it the type would be this very literal, and the
   * subclasses couldn't override it with their own names.
   */
  static override readonly className: string = "InformationPartitionElement";
  /**
   * Only declared, because a real class field would be set to undefined after the base constructor
   * had run and wipe a value assigned there.
   */
  declare description?: string;

  /** The code of a partition, which no other one of its subject has. */
  static createCode(varnix: VarnixDb, parentSubjectId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.informationPartitionElement, parentSubjectId, codeValue);
  }
}

export class PhysicalPartition extends InformationPartitionElement {
  static override readonly className: string = "PhysicalPartition";
}

export class SpatialLocationPartition extends InformationPartitionElement {
  static override readonly className: string = "SpatialLocationPartition";
}

export class GraphicalPartition3d extends InformationPartitionElement {
  static override readonly className: string = "GraphicalPartition3d";
}

export class DefinitionPartition extends InformationPartitionElement {
  static override readonly className: string = "DefinitionPartition";
}

export class DocumentPartition extends InformationPartitionElement {
  static override readonly className: string = "DocumentPartition";
}

export class GroupInformationPartition extends InformationPartitionElement {
  static override readonly className: string = "GroupInformationPartition";
}

export class InformationRecordPartition extends InformationPartitionElement {
  static override readonly className: string = "InformationRecordPartition";
}

export class SheetIndexPartition extends InformationPartitionElement {
  static override readonly className: string = "SheetIndexPartition";
}
