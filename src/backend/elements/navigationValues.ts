import { RelatedElement } from "#common/element/RelatedElement.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** A reference to an element through a fixed relationship. */
class NavigationValue extends RelatedElement {
  static readonly classFullName: string = "";

  constructor(id: Id64String, relClassName?: string) {
    super({ id, relClassName: relClassName ?? new.target.classFullName });
  }
}

/** From a partition to the subject that it belongs to. */
export class SubjectOwnsPartitionElements extends NavigationValue {
  static override readonly classFullName: string = "FundoCore:SubjectOwnsPartitionElements";
}

/** From a subject to the one that it is a part of. */
export class SubjectOwnsSubjects extends NavigationValue {
  static override readonly classFullName: string = "FundoCore:SubjectOwnsSubjects";
}

/** From an attachment of another source to the link that says where it is stored. */
export class ExternalSourceAttachmentAttachesSource extends NavigationValue {
  static override readonly classFullName: string = "FundoCore:ExternalSourceAttachmentAttachesSource";
}

/** From the mark of a channel's root to the root. */
export class ElementOwnsChannelRootAspect extends NavigationValue {
  static override readonly classFullName: string = "FundoCore:ElementOwnsChannelRootAspect";
}
