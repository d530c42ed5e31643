import { hash } from "node:crypto";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { InstanceStore } from "./InstanceStore.ts";

/** The code specs of a model file: what the codes of elements follow. */
export class CodeSpecs {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** `undefined` when the file has no code spec of that name. */
  find(name: string): Id64String | undefined {
    const id = this.store.connection.readRow("SELECT Id FROM fundo_CodeSpec WHERE Name=?", name)?.[0];
    return typeof id === "bigint" ? idFromInteger(id) : undefined;
  }

  /** `properties` is the JSON text of what the scheme's application keeps with it. */
  insert(name: string, properties: string): Id64String {
    const { connection, schemas } = this.store;
    if (this.find(name) !== undefined)
      throw new CorvaneError(VarnixStatus.DuplicateName, `There is a code spec "${name}" already`);
    const id = idOfCodeSpec(name);
    const classId = schemas.findClass("FundoCore", "CodeSpec")?.id ?? 0;
    const sql = "INSERT INTO fundo_CodeSpec(Id,EntoClassId,Name,JsonProperties) VALUES(?,?,?,?)";
    connection.write(sql, id, classId, name, properties);
    return idFromInteger(id);
  }
}

/** An id that follows from the name: two copies of a model that both get the code spec agree when they are merged. */
function idOfCodeSpec(name: string): bigint {
  const digits = hash("sha256", name).slice(0, 10);
  // Above all that new files come with.
  return BigInt(`0x${digits}`) | (1n << 39n);
}
