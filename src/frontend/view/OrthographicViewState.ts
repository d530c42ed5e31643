/*
 * Builds on the spatial view and keeps the camera off on the paths shown here: the props a view is
 * made from, the answer about camera support, and `lookAt`. Creating and cloning are overridden so
 * that they return this class.
 */
import type { CategorySelectorProps, ModelSelectorProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { LookAtArgs } from "./CameraViewState.ts";
import { DisplayStyle3dState } from "./DisplayStyleState.ts";
import { SpatialViewState } from "./SpatialViewState.ts";
import { CategorySelectorState, ModelSelectorState } from "./selectors.ts";
import type { ViewStatus } from "./ViewStatus.ts";

/** A view of models in space that never has a camera. */
export class OrthographicViewState extends SpatialViewState {
  static override readonly className = "OrthographicViewDefinition";

  static override createFromProps(props: ViewStateProps, varnix: VarnixConnection): OrthographicViewState {
    // `cameraOn: false` comes after the spread, so it wins over a record that says the camera is
    // on.
    return new OrthographicViewState(
      { ...props.viewDefinitionProps, cameraOn: false } as ViewStateProps["viewDefinitionProps"],
      varnix,
      new CategorySelectorState(props.categorySelectorProps as CategorySelectorProps, varnix),
      new DisplayStyle3dState(props.displayStyleProps, varnix),
      new ModelSelectorState(props.modelSelectorProps as ModelSelectorProps, varnix),
    );
  }

  override clone(varnix: VarnixConnection = this.varnix): OrthographicViewState {
    // Passing `this` as the third argument makes the base constructor clone the model selector, so
    // the two views don't share one.
    return new OrthographicViewState(this.toJSON(), varnix, this, this.getDisplayStyle3d(), this.modelSelector);
  }

  override supportsCamera(): boolean {
    return false;
  }

  /** Shows a box as large as what a camera would have in focus. */
  override lookAt(args: LookAtArgs): ViewStatus {
    const status = super.lookAt(args);
    // Runs whatever the status is, so a `lookAt` that fails leaves no camera on either.
    this.turnCameraOff();
    return status;
  }
}
