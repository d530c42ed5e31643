import { gte } from "semver";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { ChannelRootAspectProps } from "#common/element/ElementAspectProps.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { Varnix } from "#common/element/Varnix.ts";
import { ChannelControlError } from "#common/errors/ChannelControlError.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** The channel of all that is in no other: any application may write to it. */
const sharedChannelName = "shared";

export interface ChannelSubjectArgs {
  readonly subjectName: string;
  readonly channelKey: string;
  /** The root subject, unless given. */
  readonly parentSubjectId?: Id64String;
  readonly description?: string;
  readonly txn?: EditTxn;
}

interface ChannelVersions {
  readonly channelKey: string;
  readonly fromVersion: string;
  readonly toVersion: string;
}

export interface ChannelUpgradeArgs<T> extends ChannelVersions {
  readonly callback: (context: ChannelVersions & { readonly varnix: VarnixDb; readonly data: T }) => Promise<void>;
}

/**
 * Keeps applications out of each other's data. A channel is all below its root, an element that is marked with the
 * channel's key. An application says which channels it writes to; writes to others are refused.
 */
export class ChannelAdmin {
  static readonly sharedChannelName = sharedChannelName;
  static readonly channelClassName = "FundoCore:ChannelRootAspect";

  private readonly varnix: VarnixDb;
  private readonly allowedChannels = new Set<string>();
  /** What was found of models, so that most writes cost one look-up. */
  private readonly allowedModels = new Set<Id64String>();
  private readonly deniedModels = new Map<Id64String, string>();

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
    if (hostState.configuration?.allowSharedChannel !== false) this.allowedChannels.add(sharedChannelName);
  }

  addAllowedChannel(channelKey: string): void {
    this.allowedChannels.add(channelKey);
    this.clearCache();
  }

  removeAllowedChannel(channelKey: string): void {
    this.allowedChannels.delete(channelKey);
    this.clearCache();
  }

  /** Forgets what was found of models. */
  clearCache(): void {
    this.allowedModels.clear();
    this.deniedModels.clear();
  }

  /** Throws unless the model may be written to. What follows from other changes may go anywhere. */
  _verifyChannel(modelId: Id64String): void {
    if (this.allowedModels.has(modelId) || this.varnix.nativeDb.getTxnMode() === "indirect") return;
    let channelKey = this.deniedModels.get(modelId);
    if (channelKey === undefined) {
      if (modelId !== Varnix.rootSubjectId && !this.varnix.elements.hasSubModel(modelId))
        throw new VarnixError(VarnixStatus.NotFound, `There is no model ${modelId}`);
      channelKey = this.getChannelKey(modelId);
      if (this.allowedChannels.has(channelKey)) {
        this.allowedModels.add(modelId);
        return;
      }
      this.deniedModels.set(modelId, channelKey);
    }
    ChannelControlError.throwError("not-allowed", { message: `Channel ${channelKey} is not allowed`, channelKey });
  }

  /** The channel that an element is in. */
  getChannelKey(elementId: Id64String): string {
    for (let id = elementId; id !== Varnix.rootSubjectId; id = this.queryOwner(id)) {
      const channelKey = this.queryRootKey(id);
      if (channelKey !== undefined) return channelKey;
    }
    return sharedChannelName;
  }

  private queryRootKey(elementId: Id64String): string | undefined {
    return this.varnix.withQueryReader(
      `SELECT Owner FROM ${ChannelAdmin.channelClassName} WHERE Element.Id=?`,
      (reader) => (reader.step() ? String(reader.current[0]) : undefined),
      new QueryBinder().bindId(1, elementId),
    );
  }

  /** An element's parent, or else the one that its model details. */
  private queryOwner(elementId: Id64String): Id64String {
    return this.varnix.withQueryReader(
      "SELECT Parent.Id,Model.Id FROM FundoCore:Element WHERE EntoInstanceId=?",
      (reader) => {
        if (!reader.step()) throw new VarnixError(VarnixStatus.NotFound, `Element=${elementId}`);
        const [parent, model] = reader.current;
        return String(parent ?? model);
      },
      new QueryBinder().bindId(1, elementId),
    );
  }

  /** The element that a channel begins with; `undefined` when the model has no such channel. */
  queryChannelRoot(channelKey: string): Id64String | undefined {
    if (channelKey === sharedChannelName) return Varnix.rootSubjectId;
    return this.varnix.withQueryReader(
      `SELECT Element.Id FROM ${ChannelAdmin.channelClassName} WHERE Owner=?`,
      (reader) => (reader.step() ? String(reader.current[0]) : undefined),
      new QueryBinder().bindString(1, channelKey),
    );
  }

  /** Makes an element of the shared channel the root of one of its own. */
  makeChannelRoot(args: { readonly elementId: Id64String; readonly channelKey: string; readonly txn?: EditTxn }): void {
    const { elementId, channelKey, txn = this.varnix.implicitTxn } = args;
    this.verifyNotNested(elementId);
    this.verifyNoRoot(channelKey);
    const aspect: ChannelRootAspectProps = {
      classFullName: ChannelAdmin.channelClassName,
      element: { id: elementId, relClassName: "FundoCore:ElementOwnsChannelRootAspect" },
      owner: channelKey,
    };
    txn.insertAspect(aspect);
    this.clearCache();
  }

  /** Makes a subject that is the root of a new channel, and returns its id. */
  insertChannelSubject(args: ChannelSubjectArgs): Id64String {
    const { subjectName, channelKey, parentSubjectId = Varnix.rootSubjectId, description } = args;
    const { txn = this.varnix.implicitTxn } = args;
    // No subject is inserted in vain.
    this.verifyNotNested(parentSubjectId);
    this.verifyNoRoot(channelKey);
    const props: ElementProps & { readonly description?: string } = {
      classFullName: "FundoCore:Subject",
      model: Varnix.repositoryModelId,
      parent: { id: parentSubjectId, relClassName: "FundoCore:SubjectOwnsSubjects" },
      code: {
        spec: this.varnix.codeSpecs.getByName(FundoCodeSpec.subject).id,
        scope: parentSubjectId,
        value: subjectName,
      },
      description,
    };
    const elementId = txn.insertElement(props);
    this.makeChannelRoot({ elementId, channelKey, txn });
    return elementId;
  }

  private verifyNotNested(elementId: Id64String): void {
    const channelKey = this.getChannelKey(elementId);
    if (channelKey === sharedChannelName) return;
    ChannelControlError.throwError("may-not-nest", { message: `Channel ${channelKey} may not nest`, channelKey });
  }

  private verifyNoRoot(channelKey: string): void {
    if (this.queryChannelRoot(channelKey) === undefined) return;
    ChannelControlError.throwError("root-exists", { message: `Channel ${channelKey} root already exist`, channelKey });
  }

  /** Lets an application bring its channel of a model from one version of its own to a newer one. */
  async upgradeChannel<T>(args: ChannelUpgradeArgs<T>, varnix: VarnixDb, data: T): Promise<void> {
    const { channelKey, fromVersion, toVersion, callback } = args;
    const refuse = (message: string) => ChannelControlError.throwError("not-allowed", { message, channelKey });
    if (!this.allowedChannels.has(channelKey)) refuse(`Channel ${channelKey} is not allowed`);
    if (gte(fromVersion, toVersion))
      refuse(`Upgrading channel ${channelKey} from ${fromVersion} to ${toVersion} is not allowed`);
    if (this.queryChannelRoot(channelKey) === undefined) refuse(`Channel ${channelKey} not found`);
    try {
      await callback({ varnix, channelKey, fromVersion, toVersion, data });
    } catch (cause) {
      const reason = cause instanceof Error ? cause.message : cause;
      const message = `Channel ${channelKey} upgrade failed: ${reason}`;
      ChannelControlError.throwError("channel-upgrade-failed", { message, channelKey, cause });
    }
  }
}
