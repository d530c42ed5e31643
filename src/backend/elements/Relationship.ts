import type { EntityReferenceSet } from "#backend/db/classes/EntityReferences.ts";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementGroupsMembersProps, RelationshipProps } from "#common/element/RelationshipProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Entity } from "./Entity.ts";

/** A relationship between two elements that is an instance of its own. */
export class Relationship extends Entity {
  static override readonly className: string = "Relationship";
  declare sourceId: Id64String;
  declare targetId: Id64String;

  override toJSON(): RelationshipProps {
    return super.toJSON() as RelationshipProps;
  }
}

/** One element refers to another. */
export class ElementRefersToElements extends Relationship {
  static override readonly className: string = "ElementRefersToElements";

  /** A new relationship of the class called on that isn't written yet. */
  static create(varnix: VarnixDb, sourceId: Id64String, targetId: Id64String): Relationship {
    const props: RelationshipProps = { classFullName: this.classFullName, sourceId, targetId };
    return varnix.relationships.createInstance(props);
  }

  /** Relates two elements and returns the id of the relationship. */
  static insert(txnOrDb: EditTxn | VarnixDb, sourceId: Id64String, targetId: Id64String): Id64String {
    const txn = EditTxn.from(txnOrDb);
    return txn.insertRelationship(this.create(txn.varnix, sourceId, targetId).toJSON());
  }

  override collectReferenceIds(referenceIds: EntityReferenceSet): void {
    super.collectReferenceIds(referenceIds);
    referenceIds.addElement(this.sourceId);
    referenceIds.addElement(this.targetId);
  }
}

/** An element represents a group, and another one is in it. */
export class ElementGroupsMembers extends ElementRefersToElements {
  static override readonly className: string = "ElementGroupsMembers";
  /** Members are listed from the lowest to the highest. */
  declare memberPriority: number;

  static override create(
    varnix: VarnixDb,
    sourceId: Id64String,
    targetId: Id64String,
    memberPriority = 0,
  ): Relationship {
    const classFullName = this.classFullName;
    const props: ElementGroupsMembersProps = { classFullName, sourceId, targetId, memberPriority };
    return varnix.relationships.createInstance(props);
  }
}

/** A change of one element brings about changes of another. */
export class ElementDrivesElement extends Relationship {
  static override readonly className: string = "ElementDrivesElement";
}
