/*
 * Shares one `MainView` among the screens inside a provider. The provider renders the view panel
 * and the hint through a portal into the element of the `MainView`, so React keeps them mounted
 * while that element moves about. A `MainViewPlace` takes the element in when its own div is
 * mounted and gives it back when the div goes; in between it waits in the hidden parking.
 */
import { createContext, type ReactNode, useCallback, useState } from "react";
import { createPortal } from "react-dom";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { EmptyModelHint } from "./EmptyModelHint.tsx";
import { type LoadFirstView, MainView } from "./MainView.ts";
import { useFirstView } from "./useFirstView.ts";
import { ViewPanel } from "./ViewPanel.tsx";

const MainViewContext = createContext<MainView | undefined>(undefined);
MainViewContext.displayName = "a view of the model";

export const useMainView = (): MainView => useSafeContext(MainViewContext);

export interface MainViewProviderProps {
  readonly varnix: VarnixConnection | undefined;
  readonly children: ReactNode;
}

/** Opens the one view of the model that the screens inside share. */
export function MainViewProvider({ varnix, children }: MainViewProviderProps) {
  // Made once for each mounted provider: another instance would bring another element, and the
  // portal would have to mount its contents anew.
  const [mainView] = useState(() => new MainView());
  const { viewState, failure } = useFirstView(varnix, mainView.element);
  return (
    <MainViewContext value={mainView}>
      {children}
      {createPortal(
        <>
          <ViewPanel varnix={varnix} viewState={viewState} viewportRef={mainView.setViewport} failure={failure} />
          <EmptyModelHint />
        </>,
        mainView.element,
      )}
      <div ref={useCallback((place: HTMLElement | null) => place?.append(mainView.parking), [mainView])} hidden />
    </MainViewContext>
  );
}

export interface MainViewPlaceProps {
  readonly screenId: string;
  readonly loadFirst?: LoadFirstView;
}

/** Where a screen shows the view of the model. */
export function MainViewPlace({ screenId, loadFirst }: MainViewPlaceProps) {
  const mainView = useMainView();
  // React calls the function that a ref returns as its cleanup, which is how a screen is left. A
  // `loadFirst` made anew on each render would change this callback, so the screen would be left
  // and entered each time.
  const enter = useCallback(
    (place: HTMLElement | null) => (place ? mainView.enter(place, screenId, loadFirst) : undefined),
    [mainView, screenId, loadFirst],
  );
  return <div ref={enter} className="main-view-place" />;
}
