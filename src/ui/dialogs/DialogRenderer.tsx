/*
 * Draws the open dialogs of a manager in the window where the renderer is mounted. Opening or
 * closing a dialog replaces the manager's list, which makes the base component draw again and pick
 * the dialogs whose parent document is its own. Three thin components bind it to the modal,
 * modeless and content managers.
 */
import { useState, useSyncExternalStore } from "react";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { ThemeProvider, type ThemeProviderProps } from "#ui/kit/theme/ThemeProvider.tsx";
import { contentDialogs, type DialogManager, modalDialogs, modelessDialogs } from "./DialogManager.ts";

type RendererProps = Omit<ThemeProviderProps, "ref" | "children" | "portalContainer">;

/** Shows the dialogs of one kind that belong to the window in which it stands. One that fails harms only itself. */
export function DialogRendererBase({
  dialogManager,
  ...attributes
}: RendererProps & { readonly dialogManager: DialogManager }) {
  // React needs the same array back until something changes, and the manager replaces it just in
  // `change`. A press that only reorders modeless dialogs keeps the array; the dialogs subscribe
  // to their z-index themselves.
  const dialogs = useSyncExternalStore(dialogManager.subscribe, () => dialogManager.dialogs);
  // Null until the div is mounted. It is state and not a ref, so that setting it draws again, now
  // with a portal target and a document to compare with.
  const [container, setContainer] = useState<HTMLElement | null>(null);
  if (dialogs.length === 0) return null;
  return (
    <div ref={setContainer}>
      {container && (
        <ThemeProvider {...attributes} portalContainer={container}>
          {dialogs
            .filter(({ parentDocument }) => parentDocument === container.ownerDocument)
            .map(({ id, reactNode }) => (
              <FailureGuard key={id} fallback={null} resetKey={reactNode}>
                {reactNode}
              </FailureGuard>
            ))}
        </ThemeProvider>
      )}
    </div>
  );
}

export const ModalDialogRenderer = (props: RendererProps) => (
  <DialogRendererBase {...props} dialogManager={modalDialogs} />
);

export const ModelessDialogRenderer = (props: RendererProps) => (
  <DialogRendererBase {...props} dialogManager={modelessDialogs} />
);

export const ContentDialogRenderer = (props: RendererProps) => (
  <DialogRendererBase {...props} dialogManager={contentDialogs} />
);
