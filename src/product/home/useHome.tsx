import { useEffect } from "react";

import { getCloudClients } from "#product/account/cloudClients.ts";
import type { HomeParts } from "#product/MainScreen.tsx";
import type { ModelView } from "#product/model/useModel.ts";
import { isShared } from "#product/models/openBriefcase.ts";
import { isSample } from "#product/models/openSample.ts";
import { isAtHome } from "#product/state/isAtHome.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { HelpMenu } from "#product/support/HelpMenu.tsx";
import { UpdateReady } from "#product/updates/UpdateReady.tsx";
import { noteHomecoming } from "#product/viewer/showWorkspace.ts";
import { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
import { AccountMenu } from "./AccountMenu.tsx";
import { HomeSidebar } from "./HomeSidebar.tsx";
import { registerHomeScreens } from "./homeScreens.tsx";
import { followUserOfLists } from "./lists.ts";
import { daxelSelectionFrontstageId, samplesFrontstageId, showHome, siteMapFrontstageId } from "./showHome.ts";
import { text } from "./texts.ts";
import { noteLeftModel } from "./tileFocus.ts";
import { sampleName } from "./useCopySample.ts";
import { useIsWelcome } from "./useIsWelcome.ts";

/** Offers home, and leads there when no model is open. */
export function useHome({ contents, isOpening }: ModelView): HomeParts {
  const active = useActiveFrontstageDef();
  const isShown = isAtHome(active);
  const daxel = useAppState((state) => state.daxel);
  // Other screens lead back there.
  const isWelcome = useIsWelcome() && active?.id === daxelSelectionFrontstageId;
  const isUserKnown = useAppState((state) => state.isUserKnown);
  useEffect(registerHomeScreens, []);
  useEffect(followUserOfLists, []);
  const isModelThere = contents !== undefined || isOpening;
  useEffect(() => {
    if (!isModelThere && !isShown) showHome();
  }, [isModelThere, isShown]);
  const isMap = active?.id === siteMapFrontstageId && daxel !== undefined;
  const connection = isMap ? undefined : contents?.connection;
  const isInSamples = isSample(connection);
  // Apps open models that belong to no project.
  const projectName = connection && !isShared(connection) ? undefined : daxel?.name;
  return {
    isShown,
    screen: isMap ? text("siteMap.title") : undefined,
    place: isInSamples ? text("samples.title") : (projectName ?? text("home")),
    onOpen: () => {
      noteHomecoming();
      noteLeftModel(isInSamples ? sampleName : contents?.connection?.varnixId);
      showHome(isInSamples ? samplesFrontstageId : undefined);
    },
    // People who are asked to sign in see nothing else, not even at first.
    sidebar: isUserKnown && !isWelcome && <HomeSidebar />,
    account: (
      <>
        <UpdateReady />
        <HelpMenu />
        {isUserKnown && !isWelcome && getCloudClients() && <AccountMenu />}
      </>
    ),
  };
}
