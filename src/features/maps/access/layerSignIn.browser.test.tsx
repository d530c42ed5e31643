import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { showMapWith } from "#features/maps/testing/showMap.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";

test.each([
  [
    "a password",
    async () => {
      await userEvent.fill(page.getByRole("textbox", { name: /userName/ }), "ann");
      await userEvent.fill(page.getByRole("textbox", { name: /password/ }), "secret");
      await userEvent.keyboard("{Enter}");
    },
  ],
  ["its own page", () => userEvent.click(page.getByRole("button", { name: /signInOnPage/ }))],
])("a layer whose server wants people to sign in is shown after that, with %s", async (_, signIn) => {
  const screen = await render(<ModalDialogRenderer />, { wrapper: ThemeProvider });
  const url = `${mapServerOrigin}/maps/arcgis/rest/services/Secured/World/MapServer`;
  const { viewport, close } = await showMapWith(
    {
      arcGis: {
        enterpriseClientIds: [{ serviceBaseUrl: "", clientId: "lumaro" }],
        redirectUri: `${location.origin}/package.json`,
      },
    },
    new ImageMapLayerSettings({ formatId: "ArcGIS", url, name: "Plans" }),
  );
  const isShown = () => {
    const { data, width, height } = viewport.readImageBuffer() ?? { data: [], width: 0, height: 0 };
    // The mark at the corner of the building is red.
    const at = 4 * (Math.floor(height / 2) * width + Math.floor(width / 2));
    return data[at] > 150 && data[at + 1] < 110;
  };
  expect(isShown()).toBe(false);
  await signIn();
  await expect.poll(() => page.getByRole("dialog").elements().length).toBe(0);
  await viewport.waitForSceneCompletion();
  await expect.poll(isShown, { timeout: 60_000 }).toBe(true);
  await close();
  await screen.unmount();
});
