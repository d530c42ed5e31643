import type { ElementProps } from "#common/element/ElementProps.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { InstanceRow } from "./InstanceRow.ts";

/** The open model above a file, as the file's operations call it around writes. */
export interface ModelDatabase {
  /** The class that gives instances of an Ento class their behaviour, by "Schema:Class". */
  getJsClass(classFullName: string): InstanceBehavior;
}

export interface ElementInsertOptions {
  /** For elements whose federation GUID needs no reservation. */
  readonly skipReservationCheck?: boolean;
}

export interface DeletedElement {
  readonly id: Id64String;
  readonly model: Id64String;
  readonly federationGuid?: GuidString;
  readonly subModelId?: Id64String;
}

/**
 * What a class does around writes of its instances. Whatever throws refuses the write, also where the rows have
 * changed already: they are put back.
 */
export interface InstanceBehavior {
  /** Turns a record of an instance into its row. */
  serialize?(props: EntityProps, varnix: ModelDatabase): InstanceRow;

  // Elements
  onInsert?(arg: {
    readonly varnix: ModelDatabase;
    readonly props: ElementProps;
    readonly options: ElementInsertOptions;
  }): void;
  /** `id` and `model` say which element is meant, and which model holds it before the update. */
  onUpdate?(arg: {
    readonly varnix: ModelDatabase;
    readonly props: Partial<ElementProps>;
    readonly id: Id64String;
    readonly model: Id64String;
  }): void;
  /** Called once an element is inserted or updated, with its record: that of an update has only what changes. */
  onWritten?(arg: {
    readonly varnix: ModelDatabase;
    readonly props: Partial<ElementProps>;
    readonly id: Id64String;
  }): void;
  /**
   * Whether something of its own is called for each deleted element. One delete then removes one element: what is called can
   * throw, and would be called again for those before.
   */
  readonly hasDeleteHooks?: boolean;
  /** Called once the rows are gone, with all elements of this class that one delete removed. */
  onBulkDeleted?(arg: { readonly varnix: ModelDatabase; readonly elements: readonly DeletedElement[] }): void;
  /** Called before a model is made that details an element of this class. */
  onSubModelInsert?(arg: { readonly varnix: ModelDatabase; readonly subModelProps: ModelProps }): void;
  onSubModelDelete?(arg: { readonly varnix: ModelDatabase; readonly subModelId: Id64String }): void;
  onSubModelDeleted?(arg: { readonly varnix: ModelDatabase; readonly subModelId: Id64String }): void;

  // Models
  /** Called once the rows are gone, with all models of this class that one delete touched. */
  onBulkModelEvents?(arg: {
    readonly varnix: ModelDatabase;
    readonly deletedModelIds?: readonly Id64String[];
    readonly deletedElementsByModel?: readonly {
      readonly id: Id64String;
      readonly elementIds: readonly Id64String[];
    }[];
  }): void;
}
