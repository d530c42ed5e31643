import type { Cdp } from "./Cdp.ts";
import { pasteAsKeyboard } from "./pasteAsKeyboard.ts";
import type { ShellWindow } from "./ShellWindow.ts";

/**
 * A window that a page opened. The page's own script refuses most of them before they exist; what comes another way,
 * from a frame or a form, shows its address with its first document only. It stays when its opener allows that.
 */
export class ChildWindow {
  readonly opener: ShellWindow | undefined;
  private readonly cdp: Cdp;
  private readonly target: string;
  private readonly session: string;
  private readonly stopListening: () => void;
  private isAllowed = false;

  /** Takes over a page that waits to be resumed. */
  constructor(cdp: Cdp, target: string, session: string, opener: ShellWindow | undefined) {
    this.cdp = cdp;
    this.target = target;
    this.session = session;
    this.opener = opener;
    this.stopListening = cdp.on("Fetch.requestPaused", ({ requestId, frameId, request }, from) => {
      if (from !== session) return;
      const { url } = request as { url: string };
      const isRefused = frameId === target && !opener?.allowsChild(url);
      const answer = isRefused ? { requestId, errorReason: "Aborted" } : { requestId };
      cdp.send(isRefused ? "Fetch.failRequest" : "Fetch.continueRequest", answer, session).catch(() => {});
      if (!isRefused) this.isAllowed = true;
      else this.refuse(url);
    });
    const patterns = [{ urlPattern: "*", resourceType: "Document" }];
    cdp.send("Fetch.enable", { patterns }, session).catch(() => {});
  }

  close(): void {
    this.cdp.send("Target.closeTarget", { targetId: this.target }).catch(() => {});
  }

  /** See `ShellApp.paste`. */
  paste(): Promise<void> {
    return pasteAsKeyboard(this.cdp, this.session);
  }

  /** The browser's page is gone. */
  end(): void {
    this.stopListening();
  }

  private refuse(url: string): void {
    // A link in an allowed window leads elsewhere, and the window stays.
    if (!this.isAllowed) this.close();
    this.opener?.onLinkOpened.raiseEvent(url);
  }
}
