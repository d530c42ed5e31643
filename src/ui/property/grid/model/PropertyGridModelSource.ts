import { QoEvent } from "#core/events/QoEvent.ts";
import type { PropertyData } from "#ui/property/grid/PropertyData.ts";
import type { MutableGridItemFactory } from "./MutableGridItemFactory.ts";
import { type MutablePropertyGridModel, PropertyGridModel } from "./PropertyGridModel.ts";

/** Keeps the model of a grid, and announces each new one. */
export class PropertyGridModelSource {
  readonly onModelChanged = new QoEvent();
  private readonly factory: MutableGridItemFactory;
  private model: PropertyGridModel | undefined;
  /** What people have opened and closed, by its selection key. It outlives the data, as far as the data wants that. */
  private readonly toggled = new Map<string, boolean>();
  private isStateReused = false;

  constructor(factory: MutableGridItemFactory) {
    this.factory = factory;
  }

  setPropertyData(data: PropertyData): void {
    const isStateReused = data.reusePropertyDataState ?? false;
    this.isStateReused = isStateReused;
    const items = this.factory.createItems(data, (item) => {
      if (isStateReused) item.isExpanded = this.toggled.get(item.selectionKey) ?? item.isExpanded;
    });
    this.announce(new PropertyGridModel(items));
  }

  /** Returns nothing before the first data. */
  getModel(): PropertyGridModel | undefined {
    return this.model;
  }

  /** Calls back with a copy of the model, which then takes its place. */
  modifyModel(callback: (model: MutablePropertyGridModel) => void): void {
    if (!this.model) return;
    const copy = this.model.createWorkingCopy();
    callback(copy);
    if (this.isStateReused)
      for (const { selectionKey, isExpanded, isExpandedAtFirst } of copy.changedItems) {
        if (isExpanded === isExpandedAtFirst) this.toggled.delete(selectionKey);
        else this.toggled.set(selectionKey, isExpanded);
      }
    this.announce(copy.finish());
  }

  private announce(model: PropertyGridModel): void {
    this.model = model;
    this.onModelChanged.raiseEvent();
  }
}

/** Changes a model as people use the grid. */
export class PropertyGridEventHandler {
  private readonly modelSource: PropertyGridModelSource;

  constructor(modelSource: PropertyGridModelSource) {
    this.modelSource = modelSource;
  }

  onExpansionToggled(selectionKey: string): void {
    this.modelSource.modifyModel((model) => {
      const item = model.getItem(selectionKey);
      if (item) item.isExpanded = !item.isExpanded;
    });
  }
}
