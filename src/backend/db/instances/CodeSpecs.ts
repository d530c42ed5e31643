import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { CodeSpec } from "#common/element/CodeSpec.ts";
import { EditTxnError } from "#common/errors/EditTxnError.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";

/** The code specs of an open model file. Each is read once. */
export class CodeSpecs {
  static readonly tableName = "fundo_CodeSpec";
  private readonly varnix: VarnixDb;
  private readonly loaded: CodeSpec[] = [];

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  /** Throws when there is none. */
  getById(id: Id64String): CodeSpec {
    const known = this.loaded.find((codeSpec) => codeSpec.id === id);
    if (known) return known;
    const codeSpec = this.load(id);
    this.loaded.push(codeSpec);
    return codeSpec;
  }

  /** Finds a code spec by its exact name. Throws when there is none. */
  getByName(name: string): CodeSpec {
    const known = this.loaded.find((codeSpec) => codeSpec.name === name);
    if (known) return known;
    const id = this.queryId(name);
    if (id === undefined) throw new VarnixError(VarnixStatus.NotFound, "CodeSpec not found");
    return this.getById(id);
  }

  /** `undefined` when there is none. */
  queryId(name: string): Id64String | undefined {
    return this.varnix.withPreparedSqliteStatement(
      `SELECT Id FROM ${CodeSpecs.tableName} WHERE Name=?`,
      (statement) => {
        statement.bindString(1, name);
        return statement.nextRow() ? statement.getValueId(0) : undefined;
      },
    );
  }

  /** Reads a code spec of the file as it is now. */
  load(id: Id64String): CodeSpec {
    if (!Id64.isValidId64(id)) throw new VarnixError(VarnixStatus.InvalidId, "Invalid codeSpecId");
    const sql = `SELECT Name,JsonProperties FROM ${CodeSpecs.tableName} WHERE Id=?`;
    return this.varnix.withSqliteStatement(sql, (statement) => {
      statement.bindId(1, id);
      if (!statement.nextRow()) throw new VarnixError(VarnixStatus.InvalidId, "CodeSpec not found");
      const properties = JSON.parse(statement.getValueStringMaybe(1) ?? "{}");
      return CodeSpec.createFromJson(this.varnix, id, statement.getValueString(0), properties);
    });
  }

  /**
   * Adds a code spec, for an application whose elements have a scheme of their own, and returns its id. Others may add the
   * same one to their copies of the model. Throws when there is one of that name.
   */
  insert(txnOrDb: EditTxn | VarnixDb, name: string, properties: Record<string, unknown> = {}): Id64String {
    const txn = EditTxn.from(txnOrDb);
    this.verifyTxn(txn);
    if (name.trim() === "") throw new VarnixError(VarnixStatus.BadArg, "A code spec needs a name");
    return this.varnix.nativeDb.codeSpecs.insert(name, JSON.stringify(properties));
  }

  /** The transaction has to be one of this database, and open for writing. */
  private verifyTxn(txn: EditTxn): void {
    if (txn.varnix !== this.varnix)
      EditTxnError.throwError("wrong-varnix", "EditTxn does not belong to this Varnix", txn.varnix.key);
    txn.verifyWriteable();
  }

  /** Writes the properties of a code spec, in a transaction or in that of those who have none. */
  updateProperties(txn: EditTxn, codeSpec: CodeSpec): void;
  updateProperties(codeSpec: CodeSpec): void;
  updateProperties(txnOrCodeSpec: EditTxn | CodeSpec, givenCodeSpec?: CodeSpec): void {
    const isTxn = txnOrCodeSpec instanceof EditTxn;
    const txn = isTxn ? txnOrCodeSpec : this.varnix.implicitTxn;
    const codeSpec = isTxn ? givenCodeSpec : txnOrCodeSpec;
    this.verifyTxn(txn);
    if (!codeSpec) throw new VarnixError(VarnixStatus.BadArg, "Invalid argument");
    const sql = `UPDATE ${CodeSpecs.tableName} SET JsonProperties=? WHERE Id=?`;
    this.varnix.withSqliteStatement(sql, (statement) => {
      statement.bindString(1, JSON.stringify(codeSpec.properties));
      statement.bindId(2, codeSpec.id);
      if (statement.step() !== DbResult.QO_SQLITE_DONE)
        throw new VarnixError(VarnixStatus.BadArg, "error updating CodeSpec properties");
    });
  }

  /** Forgets what was read. */
  clearCache(): void {
    this.loaded.length = 0;
  }
}
