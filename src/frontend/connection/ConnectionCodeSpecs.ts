/*
 * Looks up code specs by id or by name in one list that is fetched on first use. Both lookups
 * await the same stored promise, so calls that overlap share one request. A lookup without a match
 * throws `NotFound` and leaves the list in place.
 */
import type { CodeSpecRecord } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** The code specs of a connection: what kinds of names its elements have. They are read once. */
export class ConnectionCodeSpecs {
  private readonly varnix: VarnixConnection;
  private loaded: Promise<CodeSpecRecord[]> | undefined;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  async getById(id: Id64String): Promise<CodeSpecRecord> {
    return expectFound(
      (await this.load()).find((spec) => spec.id === id),
      id,
    );
  }

  async getByName(name: string): Promise<CodeSpecRecord> {
    return expectFound(
      (await this.load()).find((spec) => spec.name === name),
      name,
    );
  }

  private load(): Promise<CodeSpecRecord[]> {
    if (!this.loaded) {
      const loaded = this.varnix.read.getAllCodeSpecs(this.varnix.getRpcProps());
      this.loaded = loaded;
      // The next caller asks again.
      loaded.catch(() => {
        // Callers that already wait still see the failure, because `load` hands out the original
        // promise and not the one that `catch` returns.
        this.loaded = undefined;
      });
    }
    return this.loaded;
  }
}

function expectFound(spec: CodeSpecRecord | undefined, name: string): CodeSpecRecord {
  if (spec) return spec;
  throw new VarnixError(VarnixStatus.NotFound, `The model has no code spec "${name}"`);
}
