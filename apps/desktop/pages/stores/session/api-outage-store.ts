import { create } from 'zustand';

interface ApiOutageStore {
  /** The model provider has been failing, and no turn has ended well since. */
  isApiOutage: boolean;
  setApiOutage: (active: boolean) => void;
  dismissApiOutage: () => void;
}

export const useApiOutageStore = create<ApiOutageStore>((set) => ({
  isApiOutage: false,
  setApiOutage: (isApiOutage) => set({ isApiOutage }),
  dismissApiOutage: () => set({ isApiOutage: false }),
}));
