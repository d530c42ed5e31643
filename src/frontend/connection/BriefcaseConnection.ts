import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { GeometricModelProps } from "#common/element/ModelProps.ts";
import type { DownloadProgress, OpenBriefcaseProps, OpenedBriefcaseProps } from "#common/ipc/IpcAppFunctions.ts";
import { getPullChangesIpcChannel, getPushChangesIpcChannel } from "#common/ipc/ipcChannels.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BriefcaseTxns, type ModelIdAndGeometryGuid } from "./BriefcaseTxns.ts";
import { GraphicalEditingScope } from "./GraphicalEditingScope.ts";
import { releaseOpenModel, retainOpenModel } from "./openModels.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

/** Locks elements before they are changed, so that others can't change them meanwhile. */
export type LockServiceFactory = (varnix: BriefcaseConnection) => Promise<object>;

export interface PullChangesOptions {
  /** Called with the progress of the download. */
  readonly downloadProgressCallback?: (progress: DownloadProgress) => void;
  /** In milliseconds. */
  readonly progressInterval?: number;
  /** Ends the download. The model stays as it is. */
  readonly abortSignal?: AbortSignal;
  /**
   * Gives up local changes of elements that others have changed too, after their locks got lost here. Without it, the pull
   * fails then.
   */
  readonly keepsTheirs?: boolean;
}

/** The download is that of what others have pushed, which is merged first. */
export interface PushChangesOptions extends Omit<PullChangesOptions, "progressInterval" | "keepsTheirs"> {
  /** In milliseconds. */
  readonly downloadProgressInterval?: number;
}

/** Elements whose changes are seen in the graphics of others. */
const drawnDefinitions = ["SubCategory", "GeometryPart", "RenderMaterial", "Texture", "LineStyle"];

/** A local copy of a model, which can be changed. Its `txns` tell of every change. */
export class BriefcaseConnection extends VarnixConnection {
  readonly briefcaseId: number;
  /** The name by which the file was opened. Catalogs have none. */
  readonly fileName: string | undefined;
  readonly txns: BriefcaseTxns;
  /** The scope in which the backend reports each element whose geometry changes. */
  editingScope: GraphicalEditingScope | undefined;
  private readonly openMode: OpenMode;
  private lockService: object | undefined;
  /** Models that were loaded before they were deleted. They may come back with undo or redo. */
  private readonly deletedModels = new Set<Id64String>();
  /** The models that have changed since they were last read. */
  private readonly changedModels = new Set<Id64String>();
  /** Whether something has changed since then that models are drawn with. */
  private areDefinitionsChanged = false;

  protected constructor(props: OpenedBriefcaseProps, openMode: OpenMode, fileName?: string) {
    super(props);
    this.briefcaseId = props.briefcaseId;
    this.fileName = fileName;
    this.openMode = openMode;
    retainOpenModel(this);
    this.txns = new BriefcaseTxns(this, props.txnState);
    this.followChanges();
  }

  /** Opens a local copy, to be written to unless the record says otherwise. */
  static async openFile(
    props: OpenBriefcaseProps,
    lockServiceFactory?: LockServiceFactory,
  ): Promise<BriefcaseConnection> {
    VarnixConnection.onBeforeOpen.raiseEvent();
    const opened = await IpcApp.appFunctionIpc.openBriefcase(props);
    const openMode = props.readonly ? OpenMode.Readonly : OpenMode.ReadWrite;
    const connection = new BriefcaseConnection(opened, openMode, props.fileName);
    try {
      connection.lockService = await lockServiceFactory?.(connection);
    } catch (error) {
      await connection.close();
      throw error;
    }
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  override get isReadonly(): boolean {
    return this.openMode === OpenMode.Readonly;
  }

  override isBriefcaseConnection(): this is BriefcaseConnection {
    return true;
  }

  /** What locks elements for this connection, if it was opened with such a service. */
  get locks(): object | undefined {
    return this.lockService;
  }

  /** Whether there are changes that no changeset has yet. */
  get hasPendingTxns(): boolean {
    return this.txns.hasPendingTxns;
  }

  // The history of the model

  /** Throws for models that have no history to pull from and push to. */
  requireTimeline(): void {}

  /** Brings in what others have pushed, up to a changeset or all. Local changes stay. */
  async pullChanges(toIndex?: number, options: PullChangesOptions = {}): Promise<void> {
    this.requireTimeline();
    const { key } = this;
    const { appFunctionIpc } = IpcApp;
    const { downloadProgressCallback, progressInterval, abortSignal, keepsTheirs } = options;
    abortSignal?.throwIfAborted();
    const cancel = () => appFunctionIpc.cancelPullChangesRequest(key);
    const stopListening = listenForDownload(getPullChangesIpcChannel(key), cancel, options);
    try {
      this.changeset = await appFunctionIpc.pullChanges(key, toIndex, {
        reportProgress: downloadProgressCallback !== undefined,
        progressInterval,
        enableCancellation: abortSignal !== undefined,
        keepsTheirs,
      });
    } finally {
      stopListening();
    }
    await this.invalidateSchemaViewIfChanged();
  }

  /** Adds the local changes to the history of the model. Returns the changeset that the model is at then. */
  async pushChanges(description: string, options: PushChangesOptions = {}): Promise<ChangesetIdWithIndex> {
    this.requireTimeline();
    const { key } = this;
    const { appFunctionIpc } = IpcApp;
    const { downloadProgressCallback, downloadProgressInterval, abortSignal } = options;
    abortSignal?.throwIfAborted();
    const cancel = () => appFunctionIpc.cancelPushChangesRequest(key);
    const stopListening = listenForDownload(getPushChangesIpcChannel(key), cancel, options);
    let changeset: ChangesetIdWithIndex;
    try {
      changeset = await appFunctionIpc.pushChanges(key, description, {
        reportDownloadProgress: downloadProgressCallback !== undefined,
        downloadProgressInterval,
        enableCancellation: abortSignal !== undefined,
      });
    } finally {
      stopListening();
    }
    this.changeset = changeset;
    // What others have pushed came in first, perhaps with other schemas.
    await this.invalidateSchemaViewIfChanged();
    return changeset;
  }

  enterEditingScope(): Promise<GraphicalEditingScope> {
    return GraphicalEditingScope.enter(this);
  }

  protected override async closeInBackend(): Promise<void> {
    this.editingScope?.dispose();
    this.txns.dispose();
    await releaseOpenModel(this);
  }

  /** Keeps what was read of the model in step with it. */
  private followChanges(): void {
    const { txns, models, subcategories, views } = this;
    // Apps pull and push in the backend.
    for (const event of [txns.onChangesPulled, txns.onChangesPushed])
      event.addListener(({ parentChangeSetIndex: index, parentChangesetId: id = "" }) => {
        this.changeset = { id, index };
      });
    // First, so that whoever reads the model again upon these events waits for its new schemas.
    for (const event of [txns.onCommitted, txns.onChangesApplied])
      event.addListener(() => void this.invalidateSchemaViewIfChanged());
    txns.onCommit.addListener(() => views.forgetFirst());
    txns.onChangesApplied.addListener(() => views.forgetFirst());
    txns.onModelGeometryChanged.addListener((changes) => models.onGeometryChanged(changes.map(({ id }) => id)));
    txns.onCommitted.addListener(() => void this.refreshModels());
    txns.onChangesApplied.addListener(() => void this.refreshModels());
    txns.onModelsChanged.addListener((changes) => {
      const returned: Id64String[] = [];
      for (const { id, type } of changes) {
        if (type !== "deleted") {
          models.forgetExtents(id);
          this.changedModels.add(id);
          if (this.deletedModels.delete(id)) returned.push(id);
        } else if (models.getLoaded(id)) {
          this.deletedModels.add(id);
          models.unload([id]);
        }
      }
      if (returned.length > 0) void models.load(returned);
    });
    let areViewsChanged = false;
    const tellOfViews = () => {
      if (areViewsChanged) views.onChanged.raiseEvent();
      areViewsChanged = false;
    };
    for (const event of [txns.onCommitted, txns.onChangesApplied]) event.addListener(tellOfViews);
    txns.onElementsChanged.addListener((changes) => {
      const deleted = [...CompressedId64Set.iterable(changes.deleted)];
      if (deleted.length > 0) {
        this.selectionSet.remove(deleted);
        this.hilited.elements.deleteIds(deleted);
      }
      const categories: Id64String[] = [];
      const subCategories = new Set<Id64String>();
      for (const { id, metadata } of changes) {
        this.areDefinitionsChanged ||= drawnDefinitions.some((name) => metadata.is(`FundoCore:${name}`));
        areViewsChanged ||= metadata.is("FundoCore:ViewDefinition") || metadata.is("FundoCore:ViewAttachment");
        if (metadata.is("FundoCore:Category")) categories.push(id);
        else if (metadata.is("FundoCore:SubCategory")) subCategories.add(id);
      }
      // A new sub-category may belong to any of them.
      const isNew = [...subCategories].some((id) => !subcategories.getSubCategoryAppearance(id));
      if (isNew) subcategories.invalidate();
      else if (categories.length > 0 || subCategories.size > 0)
        subcategories.invalidate([...categories, ...subcategories.findCategoriesOf(subCategories)]);
    });
  }

  /** Reads models again that have changed, and tells of those that look different from before. */
  private async refreshModels(): Promise<void> {
    const { models, areDefinitionsChanged } = this;
    const changedModels = new Set(this.changedModels);
    this.changedModels.clear();
    this.areDefinitionsChanged = false;
    const changes: ModelIdAndGeometryGuid[] = [];
    try {
      const known = Array.from(models, ({ id }) => id);
      if (known.length === 0 || !this.isOpen) return;
      const modelProps: readonly GeometricModelProps[] = await models.getProps(known);
      for (const { id = "", geometryGuid: guid } of modelProps) {
        const model = models.getLoaded(id)?.asGeometricModel;
        if (model && guid !== undefined && (areDefinitionsChanged || model.geometryGuid !== guid))
          changes.push({ id, guid });
      }
      await models.replaceLoaded(modelProps.filter(({ id = "" }) => changedModels.has(id)));
    } catch (error) {
      // The next change reads them with its own.
      for (const id of changedModels) this.changedModels.add(id);
      this.areDefinitionsChanged ||= areDefinitionsChanged;
      if (this.isOpen) Logger.logError(FrontendLoggerCategory.VarnixConnection, error);
    }
    if (changes.length > 0) this.txns.onModelGeometryChanged.raiseEvent(changes);
  }
}

/** Follows a download on its channel, and cancels it when the caller gives it up. Returns the end of that. */
function listenForDownload(
  channel: string,
  cancel: () => Promise<void>,
  { downloadProgressCallback, abortSignal }: Pick<PullChangesOptions, "downloadProgressCallback" | "abortSignal">,
): () => void {
  const tell = (_event: object, progress: unknown) => downloadProgressCallback?.(progress as DownloadProgress);
  const removeListener = downloadProgressCallback && IpcApp.addListener(channel, tell);
  const abort = () => {
    // The operation itself tells what goes wrong.
    cancel().catch(() => {});
  };
  abortSignal?.addEventListener("abort", abort);
  return () => {
    removeListener?.();
    abortSignal?.removeEventListener("abort", abort);
  };
}
