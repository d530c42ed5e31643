/*
 * Defines the elements that say what a part of the model is about, and the way to put one below
 * another. An insertion takes a transaction or a database, builds a record from the parent's id
 * and the name, and leaves the writing to the transaction.
 */
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { InformationReferenceElement } from "./InformationReferenceElement.ts";
import { SubjectOwnsSubjects } from "./navigationValues.ts";

export interface SubjectProps extends ElementProps {
  description?: string;
}

/** What a part of the model is about. */
export class Subject extends InformationReferenceElement {
  static override readonly className: string = "Subject";
  declare description?: string;

  /**
   * The parent is the scope of the code, so subjects below different parents can have the same
   * name.
   */
  static createCode(varnix: VarnixDb, parentSubjectId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.subject, parentSubjectId, codeValue);
  }

  /** Writes a new subject below another one and returns its id. */
  static insert(
    txnOrDb: EditTxn | VarnixDb,
    parentSubjectId: Id64String,
    name: string,
    description?: string,
  ): Id64String {
    const txn = EditTxn.from(txnOrDb);
    // The record goes into the repository model whatever its parent is; only `parent` and the code
    // tell where it belongs.
    const props: SubjectProps = {
      classFullName: this.classFullName,
      model: Varnix.repositoryModelId,
      parent: new SubjectOwnsSubjects(parentSubjectId),
      code: this.createCode(txn.varnix, parentSubjectId, name),
      description,
    };
    return txn.insertElement(props);
  }
}
