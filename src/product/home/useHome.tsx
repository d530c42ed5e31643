import { useEffect } from "react";
import type { HomeParts } from "#product/MainScreen.tsx";
import type { ModelView } from "#product/model/useModel.ts";
import { isShared } from "#product/models/openBriefcase.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { UpdateReady } from "#product/updates/UpdateReady.tsx";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { AccountMenu } from "./AccountMenu.tsx";
import { HomeSidebar } from "./HomeSidebar.tsx";
import {
  daxelSelectionFrontstageId,
  isHomeScreen,
  registerHomeScreens,
  samplesFrontstageId,
  showHome,
} from "./homeScreens.tsx";
import { text } from "./texts.ts";

/** Offers home, and leads there when no model is open. */
export function useHome({ contents, isOpening }: ModelView): HomeParts {
  const activeId = useActiveFrontstageDef()?.id;
  const daxel = useAppState((state) => state.daxel);
  useEffect(registerHomeScreens, []);
  const isModelThere = contents !== undefined || isOpening;
  useEffect(() => {
    if (!isModelThere && (activeId === undefined || !isHomeScreen(activeId))) showHome();
  }, [isModelThere, activeId]);
  const isSample = contents?.connection !== undefined && !isShared(contents.connection);
  const homeId = isSample ? samplesFrontstageId : daxelSelectionFrontstageId;
  const isShown = activeId !== undefined && isHomeScreen(activeId);
  return {
    isShown,
    place: isSample ? text("samples.title") : (daxel?.name ?? text("home")),
    onOpen: () => showHome(homeId),
    sidebar: <HomeSidebar />,
    account: (
      <>
        <UpdateReady />
        <AccountMenu />
      </>
    ),
  };
}
