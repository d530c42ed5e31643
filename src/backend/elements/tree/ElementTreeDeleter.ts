/*
 * Deletes what it can of a tree of elements in one pass. Normal elements have to go first, because
 * they use definitions; the special ones follow in an order that empties containers before
 * removing them. Both steps read the tree anew, so the second sees only what the first left. A
 * refusal with `BadRequest` leaves the element in place for a later pass, while other errors reach
 * the caller.
 */
import { queryModelId } from "#backend/db/queryModelId.ts";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { classifyClassForPruning, ElementPruningClassification } from "./classifyElementForPruning.ts";
import { logElement } from "./logElementTree.ts";
import { sortChildrenBeforeParents } from "./sortChildrenBeforeParents.ts";

interface TreeElement {
  readonly id: Id64String;
  readonly kind: ElementPruningClassification;
  /**
   * A model has the id of the element that it details, so `id` serves for both.
   */
  readonly hasModel: boolean;
}

const { PRUNING_CLASS_Definition, PRUNING_CLASS_DefinitionPartition, PRUNING_CLASS_Normal, PRUNING_CLASS_Subject } =
  ElementPruningClassification;

/** Everything below an element, over children and models, the deepest first. */
const treeSql = `WITH RECURSIVE tree(Id,Depth) AS (SELECT Id,0 FROM fundo_Element WHERE Id=?
    UNION ALL SELECT e.Id,Depth+1 FROM tree t JOIN fundo_Element e ON e.ParentId=t.Id
    UNION ALL SELECT e.Id,Depth+1 FROM tree t JOIN fundo_Element e ON e.ModelId=t.Id AND e.ParentId IS NULL AND e.Id<>t.Id)
  SELECT e.Id,e.EntoClassId,EXISTS(SELECT 1 FROM fundo_Model m WHERE m.Id=e.Id)
    FROM tree t JOIN fundo_Element e ON e.Id=t.Id ORDER BY Depth DESC,e.Id`;

/** How many elements are deleted together. */
const groupSize = 1000;

/** One pass over a tree of elements: deletes elements that aren't referenced any more, children before parents. */
export class ElementTreeDeleter {
  private readonly txn: EditTxn;
  private readonly varnix: VarnixDb;

  constructor(txn: EditTxn) {
    this.txn = txn;
    this.varnix = txn.varnix;
  }

  /** What uses definitions, and never is one. */
  deleteNormalElements(topElement: Id64String): void {
    // Filtering keeps the deepest first, and the groups are cut in that order: 2500 elements go as
    // 1000, 1000 and 500.
    const elements = this.readTree(topElement).filter(({ kind }) => kind === PRUNING_CLASS_Normal);
    for (let first = 0; first < elements.length; first += groupSize)
      this.deleteGroup(elements.slice(first, first + groupSize), topElement);
  }

  /** Together where that is possible: it is much faster. */
  private deleteGroup(elements: readonly TreeElement[], topElement: Id64String): void {
    // Logged before the deletion, because the trace reads the element.
    for (const { id } of elements) logElement("delete", this.varnix, id, topElement);
    try {
      this.txn.deleteElement(elements.map(({ id }) => id));
    } catch (error) {
      // One element still in use is enough to have the whole group refused. Each is then tried
      // alone, so that those in use don't hold back the rest.
      if (!VarnixError.isError(error, VarnixStatus.BadRequest)) throw error;
      // An element without a model id counts as already gone and is skipped.
      for (const element of elements)
        if (queryModelId(this.varnix, element.id) !== undefined) this.deleteUnused(element);
    }
  }

  /** Definitions, then what holds definitions, then subjects. */
  deleteSpecialElements(topElement: Id64String): void {
    const tree = new Map(this.readTree(topElement).map((element) => [element.id, element]));
    const ofKind = (kind: ElementPruningClassification) =>
      [...tree.values()].filter((element) => element.kind === kind);
    const definitions = ofKind(PRUNING_CLASS_Definition).map(({ id }) => id);
    // Parents among definitions decide the order here, not the depth in the tree. The map leads
    // from each sorted id back to its row.
    for (const id of sortChildrenBeforeParents(this.varnix, definitions).flat()) {
      const element = tree.get(id);
      if (element) this.delete(element, topElement);
    }
    // Containers can go only when their definitions have, and subjects only when the partitions
    // below them have.
    for (const kind of [PRUNING_CLASS_DefinitionPartition, PRUNING_CLASS_Subject])
      for (const element of ofKind(kind)) this.delete(element, topElement);
  }

  /**
   * Rows come deepest first: for a partition whose model has a pipe with a branch, the branch (2),
   * the pipe (1), the partition (0). Elements found through a model must have no parent, or
   * children would appear twice. An element that lies in its own model is not followed again,
   * which would never end. An unknown id gives an empty list.
   */
  private readTree(topElement: Id64String): TreeElement[] {
    const kinds = new Map<Id64String, ElementPruningClassification>();
    // Classifies each class once, however many elements have it.
    const kindOf = (classId: Id64String) => {
      let kind = kinds.get(classId);
      if (kind === undefined) {
        kind = classifyClassForPruning(this.varnix.getJsClass(this.varnix.getClassNameFromId(classId)));
        kinds.set(classId, kind);
      }
      return kind;
    };
    return this.varnix.withPreparedSqliteStatement(treeSql, (statement) => {
      statement.bindId(1, topElement);
      const tree: TreeElement[] = [];
      while (statement.nextRow())
        tree.push({
          id: statement.getValueId(0),
          kind: kindOf(statement.getValueId(1)),
          hasModel: statement.getValueBoolean(2),
        });
      return tree;
    });
  }

  private delete(element: TreeElement, topElement: Id64String): void {
    logElement("delete", this.varnix, element.id, topElement);
    this.deleteUnused(element);
  }

  /** Deletes an element with its empty model, or neither. What is still needed stays for the next pass. */
  private deleteUnused({ id, hasModel }: TreeElement): void {
    // The model goes first, as it depends on the element. Written together, a refusal of the
    // element brings its model back.
    const deleteBoth = () => {
      this.txn.deleteModel(id);
      this.txn.deleteElement(id);
    };
    try {
      if (hasModel) this.varnix.nativeDb.connection.writeTogether(deleteBoth);
      else this.txn.deleteElement(id);
    } catch (error) {
      if (!VarnixError.isError(error, VarnixStatus.BadRequest)) throw error;
    }
  }
}
