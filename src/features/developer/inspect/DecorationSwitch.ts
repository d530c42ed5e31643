import { AppServices } from "#frontend/AppServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";

/** Returns the decorator, and what ends whatever it listens to. */
type CreateDecorator<Target> = (target: Target) => { readonly decorator: ViewDecorator; readonly end?: () => void };

/** Switches one kind of drawing on and off. It is of one view or connection at a time, `Target`. */
export class DecorationSwitch<Target extends object> {
  private readonly create: CreateDecorator<Target>;
  private shown: { readonly target: Target; readonly decorator: ViewDecorator; readonly end: () => void } | undefined;

  constructor(create: CreateDecorator<Target>) {
    this.create = create;
  }

  isOn(target: Target): boolean {
    const { shown } = this;
    return shown?.target === target && AppServices.viewManager.decorators.includes(shown.decorator);
  }

  /** Without `enable` it changes over. Returns whether it is on now. */
  toggle(target: Target, enable = !this.isOn(target)): boolean {
    if (enable === this.isOn(target)) return enable;
    this.shown?.end();
    this.shown = undefined;
    if (!enable) return false;
    const { viewManager } = AppServices;
    const { decorator, end } = this.create(target);
    const removers = [
      viewManager.addDecorator(decorator),
      viewManager.onViewClose.addListener((viewport: object) => {
        if (viewport === target) this.toggle(target, false);
      }),
    ];
    this.shown = {
      target,
      decorator,
      end: () => {
        for (const remove of removers) remove();
        end?.();
      },
    };
    return true;
  }
}

/** Functions that stop listening to a viewport, keyed by the tool that has switched something on. */
const listeners = new Map<string, () => void>();

/**
 * Switches off what a tool has switched on last when a viewport shows another view, unless `stays` says that it still
 * makes sense.
 */
export function endWithView(
  toolId: string,
  viewport: ScreenViewport,
  end: () => void,
  stays: (previous: ScreenViewport["view"]) => boolean = () => false,
): void {
  listeners.get(toolId)?.();
  const remove = viewport.onChangeView.addListener((_, previous) => {
    if (stays(previous)) return;
    remove();
    end();
  });
  listeners.set(toolId, remove);
}
