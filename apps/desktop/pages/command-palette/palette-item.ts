import type { LucideIcon } from 'lucide-react';

export interface PaletteItem {
  /** The item's kind, ":" and its key. */
  id: string;
  label: string;
  description?: string | null;
  category: string;
  icon: LucideIcon;
  shortcut?: string | null;
  /** Further texts that the filter matches. */
  keywords?: string[];
  onSelect: () => void;
}
