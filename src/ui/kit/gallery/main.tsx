/*
 * Mounts the gallery as a page of its own, in the theme that the address asks for.
 */
import { createRoot } from "react-dom/client";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import "#ui/kit/theme/font.css";
import { Gallery } from "./Gallery.tsx";

/** `?theme=dark` and `?contrast=high` choose the theme; without them it is the system's. */
const asked = new URLSearchParams(location.search);
/**
 * An unknown name, as in `?theme=blue`, counts as none.
 */
const theme = asked.get("theme") === "dark" ? "dark" : asked.get("theme") === "light" ? "light" : "os";
/**
 * `?contrast=low` gives false, as does any value but "high"; only a missing parameter gives
 * `undefined`.
 */
const highContrast = asked.has("contrast") ? asked.get("contrast") === "high" : undefined;

const root = document.getElementById("root");
if (root)
  createRoot(root).render(
    <ThemeProvider theme={theme} themeOptions={{ highContrast, applyBackground: true, synchronizeThemeToRoot: true }}>
      <Gallery />
    </ThemeProvider>,
  );
