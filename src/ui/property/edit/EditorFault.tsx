import type { ReactNode } from "react";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";

/** Says below an editor what is wrong with its value. Scrolls there, since the editor may be the last thing in sight. */
export function EditorFault({ children }: { readonly children: ReactNode }) {
  return (
    <StatusMessage ref={show} status="negative" role="alert">
      {children}
    </StatusMessage>
  );
}

const show = (message: HTMLElement | null) => message?.scrollIntoView({ block: "nearest" });
