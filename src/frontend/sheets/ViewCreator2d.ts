/*
 * Turns the id of a drawing or sheet model into a view that is loaded and fitted to its contents.
 * The kind of model is settled first. Then the records of the view are copied from a saved one or
 * put together from what the model holds, and a sheet gets its size and attachments on top. The
 * view made from these records is loaded before its extents are read. The connection is the only
 * state, so calls don't depend on each other.
 */
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { DrawingModelState, type ModelState, SheetModelState } from "#frontend/connection/ModelState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { CategorySelectorState } from "#frontend/view/selectors.ts";
import type { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { DrawingViewState } from "./DrawingViewState.ts";
import { type SheetProps, SheetViewState } from "./SheetViewState.ts";
import { queryAttachmentIds } from "./ViewAttachmentList.ts";
import { copyViewProps, createNewProps, finishView, type ViewCreatorOptions } from "./viewCreation.ts";

/**
 * Abstract and with `never[]`, so that state classes fit whatever their constructors take. They
 * are only compared here, not instantiated.
 */
type ModelStateClass = abstract new (...args: never[]) => ModelState;

/** Makes views of drawings and sheets, for when there is no saved view to open. */
export class ViewCreator2d {
  private readonly varnix: VarnixConnection;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  /**
   * Returns a loaded view that shows a whole drawing or sheet. If a saved view shows the same model, the new one has its
   * style and its categories.
   */
  async getViewForModel(modelId: Id64String, options: ViewCreatorOptions = {}): Promise<ViewState2d> {
    const isSheet = await this.isSheet(modelId);
    // Only `undefined`, when no public view is saved for the model, leads to the second way.
    const props = (await this.createFromSeed(modelId)) ?? (await this.createOfEverything(modelId));
    const view = isSheet
      ? SheetViewState.createFromProps(await this.addSheetProps(modelId, props), this.varnix)
      : DrawingViewState.createFromProps(props, this.varnix);
    await finishView(view, options);
    const extents = view.getViewedExtents();
    // Null extents give nothing to fit, so the view then keeps the origin and size from its
    // records.
    if (!extents.isNull) view.lookAtVolume(extents, options.vpAspect);
    return view;
  }

  /** Throws unless the model is a sheet or a drawing. */
  private async isSheet(modelId: Id64String): Promise<boolean> {
    // The record of a single missing model is an error of the operation.
    const [props] = await this.varnix.models.getProps(modelId).catch(() => []);
    // A rejected request has become an empty list, so it ends here just like a model that isn't
    // found.
    if (!props)
      throw new VarnixError(VarnixStatus.BadModel, "ViewCreator2d._getModelBaseClassName: modelId is invalid");
    const modelClass = await this.varnix.findClassFor<ModelStateClass>(props.classFullName, undefined);
    if (!modelClass)
      throw new VarnixError(VarnixStatus.WrongClass, "ViewCreator2d.getViewForModel: modelType is invalid");
    // The prototype of a class isn't an instance of that class, so `instanceof` alone would find
    // subclasses but miss `SheetModelState` itself.
    const isA = (baseClass: ModelStateClass) =>
      modelClass === baseClass || modelClass.prototype instanceof (baseClass as typeof SheetModelState);
    if (isA(SheetModelState)) return true;
    if (isA(DrawingModelState)) return false;
    throw new VarnixError(VarnixStatus.WrongClass, "ViewCreator2d._createViewState2d: modelType not supported");
  }

  private async addSheetProps(modelId: Id64String, props: ViewStateProps): Promise<ViewStateProps> {
    const [sheets, sheetAttachments] = await Promise.all([
      this.varnix.elements.getProps(modelId).catch(() => []),
      queryAttachmentIds(modelId, this.varnix),
    ]);
    // Without a record of the sheet, the size is 0 by 0.
    const { width = 0, height = 0 } = (sheets[0] ?? {}) as SheetProps;
    // `model` follows the spread because it has to replace the "0x10" in it.
    const sheetProps: SheetProps = { ...createNewProps("FundoCore:Sheet"), model: modelId, width, height };
    // These two come last, so they win over what the copy of a saved view brings along.
    return { ...props, sheetAttachments, sheetProps };
  }

  private async createFromSeed(modelId: Id64String): Promise<ViewStateProps | undefined> {
    // `IS NOT TRUE` also accepts views whose `IsPrivate` is null. Without an `ORDER BY`, it isn't
    // fixed which of several views is taken.
    const [seedId] = await this.queryIds(
      "SELECT EntoInstanceId FROM FundoCore.ViewDefinition2d WHERE BaseModel.Id = ? AND IsPrivate IS NOT TRUE LIMIT 1",
      modelId,
    );
    return seedId === undefined ? undefined : copyViewProps(await this.varnix.views.load(seedId));
  }

  private async createOfEverything(modelId: Id64String): Promise<ViewStateProps> {
    const [categories, range] = await Promise.all([
      this.queryIds("SELECT DISTINCT Category.Id FROM FundoCore.GeometricElement2d WHERE Model.Id = ?", modelId),
      this.varnix.models.queryRange(modelId),
    ]);
    // The size of 1 by 1 only serves until the view is fitted. For a null range `modelExtents` is
    // left out, as spreading `false` adds nothing.
    return {
      viewDefinitionProps: {
        ...createNewProps("FundoCore:ViewDefinition2d"),
        baseModel: { id: modelId },
        ...{ origin: [0, 0], delta: [1, 1], angle: 0 },
      },
      categorySelectorProps: { ...createNewProps(CategorySelectorState.classFullName), ...{ categories } },
      displayStyleProps: createNewProps(DisplayStyle2dState.classFullName),
      ...(!range.isNull && { modelExtents: range.toJSON() }),
    };
  }

  /**
   * Expects a query with one `?`, which is bound at index 1, and with the id as its first column.
   */
  private async queryIds(query: string, modelId: Id64String): Promise<Id64String[]> {
    const rows = await this.varnix.createQueryReader(query, new QueryBinder().bindId(1, modelId)).toArray();
    return (rows as [Id64String][]).map(([id]) => id);
  }
}
