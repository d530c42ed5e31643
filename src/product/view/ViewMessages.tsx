/*
 * Passes messages from the page's notification manager on to the toaster and draws nothing itself.
 * With another kind of manager, or before VarnixApp is initialized, it does not listen.
 */
import { useEffect } from "react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { useToaster } from "#ui/kit/overlay/Toaster.tsx";
import type { ToastCategory } from "#ui/kit/overlay/toastReducer.ts";
import { PageNotifications } from "./PageNotifications.ts";

const categories: Readonly<Record<OutputMessagePriority, ToastCategory>> = {
  [OutputMessagePriority.None]: "informational",
  [OutputMessagePriority.Info]: "informational",
  [OutputMessagePriority.Success]: "positive",
  [OutputMessagePriority.Warning]: "warning",
  [OutputMessagePriority.Error]: "negative",
  [OutputMessagePriority.Fatal]: "negative",
};

/** Shows what tools say, for a while. A new message takes the place of the last one of its kind. */
export function ViewMessages() {
  const toaster = useToaster();
  useEffect(() => {
    const notifications = VarnixApp.initialized ? VarnixApp.notifications : undefined;
    if (!(notifications instanceof PageNotifications)) return;
    // Holds the last toast of each category, not of each priority: a Fatal message closes the
    // Error shown before it, as both are "negative", while a Warning stays.
    const shown = new Map<ToastCategory, { close(): void }>();
    return notifications.onMessage.addListener(({ priority, briefMessage }) => {
      const category = categories[priority];
      shown.get(category)?.close();
      // A message may be an element instead of a string; only its text is shown.
      const content = typeof briefMessage === "string" ? briefMessage : briefMessage.textContent;
      shown.set(category, toaster[category](content));
    });
  }, [toaster]);
  return null;
}
