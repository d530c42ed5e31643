import { cloneElement, isValidElement, type ReactElement, type ReactNode, type Ref, type RefCallback } from "react";

type AnyProps = Readonly<Record<string, unknown>> & { readonly ref?: Ref<unknown> };

/**
 * Returns a copy of an element with further properties. If these have a reference, the element's own one keeps working, too.
 * Anything but a single element is returned as it is.
 */
export function cloneElementWithRef(
  children: ReactNode,
  getProps: (child: ReactElement<AnyProps>) => AnyProps,
): ReactNode | undefined {
  if (children === null || children === undefined) return undefined;
  if (!isValidElement<AnyProps>(children)) return children;
  const props = getProps(children);
  const refs = [children.props.ref, props.ref].filter((ref) => ref !== undefined && ref !== null);
  return cloneElement(children, { ...props, ref: refs.length > 1 ? mergeRefs(refs) : refs[0] });
}

const merged = new WeakMap<object, WeakMap<object, RefCallback<unknown>>>();

/** The same two references give the same callback, so that React doesn't detach and attach them at each render. */
function mergeRefs([first, second]: readonly Ref<unknown>[]): RefCallback<unknown> {
  const callback = (instance: unknown) => {
    for (const ref of [first, second]) {
      if (typeof ref === "function") ref(instance);
      else if (ref) ref.current = instance;
    }
  };
  if (!first || !second) return callback;
  const seconds = merged.get(first) ?? new WeakMap<object, RefCallback<unknown>>();
  merged.set(first, seconds);
  const existing = seconds.get(second);
  if (!existing) seconds.set(second, callback);
  return existing ?? callback;
}
