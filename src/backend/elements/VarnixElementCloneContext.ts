import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { EditTxnError } from "#common/errors/EditTxnError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { CloneContext } from "#native/VarnixNative.ts";
import { SubCategory } from "./DefinitionElement.ts";
import type { Element } from "./Element.ts";

/**
 * Copies elements within a model or into another one. It knows what became of which element, so that copies refer to copies:
 * what an element refers to is copied before it, or mapped to its counterpart in the target.
 */
export class VarnixElementCloneContext {
  readonly sourceDb: VarnixDb;
  readonly targetDb: VarnixDb;
  private readonly nativeContext: CloneContext;

  constructor(sourceDb: VarnixDb, targetDb: VarnixDb = sourceDb) {
    this.sourceDb = sourceDb;
    this.targetDb = targetDb;
    this.nativeContext = sourceDb.nativeDb.createCloneContext(targetDb.nativeDb);
  }

  get isBetweenVarnixs(): boolean {
    return this.sourceDb !== this.targetDb;
  }

  /** Says which element of the target replaces one of the source. */
  remapElement(sourceId: Id64String, targetId: Id64String): void {
    this.nativeContext.remapElement(sourceId, targetId);
  }

  /**
   * The element that replaces another one in the target, "0" without any. Within one model, what wasn't copied is itself.
   */
  findTargetElementId(sourceId: Id64String): Id64String {
    return this.nativeContext.findTargetElementId(sourceId);
  }

  /** Leaves out of copies what is drawn in a sub-category. The default one of a category can't be left out. */
  filterSubCategory(sourceSubCategoryId: Id64String): void {
    const subCategory = this.sourceDb.elements.tryGetElement(sourceSubCategoryId, SubCategory);
    if (subCategory && !subCategory.isDefaultSubCategory) this.nativeContext.filterSubCategoryId(sourceSubCategoryId);
  }

  /** Writes a copy of an element into the target, and returns its id. */
  async cloneElement(txn: EditTxn, sourceElementId: Id64String): Promise<Id64String> {
    const { sourceDb, targetDb } = this;
    if (txn.varnix !== targetDb)
      EditTxnError.throwError("wrong-varnix", "EditTxn does not belong to this Varnix", txn.varnix.key);
    txn.verifyWriteable();
    const sourceProps = sourceDb.elements.getElementProps(sourceElementId);
    const row = this.nativeContext.cloneElement(sourceElementId);
    const elementClass = targetDb.getJsClass(sourceProps.classFullName) as unknown as typeof Element;
    const targetProps: ElementProps = elementClass.deserialize({ row, varnix: targetDb });
    await elementClass.onCloned(this, sourceProps, targetProps);
    const id = txn.insertElement(targetProps);
    this.remapElement(sourceElementId, id);
    return id;
  }
}
