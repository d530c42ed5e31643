import { create } from "zustand";
import { persist } from "zustand/middleware";

/** How people have arranged the home screens. It outlives a restart. */
export interface LayoutState {
  readonly isSidebarOpen: boolean;
  readonly toggleSidebar: () => void;
}

export const useLayoutState = create<LayoutState>()(
  persist(
    (set) => ({
      isSidebarOpen: true,
      toggleSidebar: () => set(({ isSidebarOpen }) => ({ isSidebarOpen: !isSidebarOpen })),
    }),
    { name: "lumaro:layout" },
  ),
);
