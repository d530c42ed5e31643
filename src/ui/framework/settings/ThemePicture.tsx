/*
 * Draws the picture on a theme's tile from one or two copies of the same small window.
 * `ThemePicture` turns the theme into two flags, and `SmallWindow` passes them on as data
 * attributes, while its shapes have only class names.
 */
import { ColorTheme } from "#ui/framework/ThemeManager.tsx";
import "./ThemePicture.css";

/** A small window in the colours of a theme. That of the system is half light and half dark. */
export function ThemePicture({ theme }: { readonly theme: ColorTheme }) {
  // The system theme sets neither flag, so its first window is light with normal contrast; the
  // second one, added below, is the dark half.
  const isDark = theme === ColorTheme.Dark || theme === ColorTheme.HighContrastDark;
  const hasStrongContrast = theme === ColorTheme.HighContrastLight || theme === ColorTheme.HighContrastDark;
  return (
    <span className="uifw-theme-picture" aria-hidden>
      <SmallWindow isDark={isDark} hasStrongContrast={hasStrongContrast} />
      {theme === ColorTheme.System && <SmallWindow isDark hasStrongContrast={false} />}
    </span>
  );
}

interface SmallWindowProps {
  readonly isDark: boolean;
  readonly hasStrongContrast: boolean;
}

/**
 * In a box of 150 by 72, the panels leave a view from x = 38 to 112, below a bar 9 high. The last
 * three paths are the faces of a cube that meet at 75,42, so moving that point means changing all
 * three.
 */
function SmallWindow({ isDark, hasStrongContrast }: SmallWindowProps) {
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: hidden from screen readers with the element around it
    <svg
      viewBox="0 0 150 72"
      preserveAspectRatio="xMidYMid slice"
      data-dxu-theme={isDark ? "dark" : "light"}
      data-dxu-contrast={hasStrongContrast ? "high" : "default"}
    >
      <path className="view" d="M0 0H150V72H0Z" />
      <path className="panel" d="M0 0H150V9H38V72H0ZM112 9H150V72H112Z" />
      <path className="border" d="M0 9H150M38 9V72M112 9V72" />
      <path className="chosen" d="M8 19H30" />
      <path className="text" d="M8 27H24M8 35H28M8 43H20M120 19H140M120 27H134M120 35H142" />
      <path className="top" d="M75 28L89 35 75 42 61 35Z" />
      <path className="left" d="M61 35L75 42V58L61 51Z" />
      <path className="right" d="M89 35L75 42V58L89 51Z" />
    </svg>
  );
}
