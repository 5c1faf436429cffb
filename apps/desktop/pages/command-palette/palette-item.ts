import type { LucideIcon } from 'lucide-react';
import type { IconRequest } from '../ui/icons/use-entity-icon';

export interface PaletteItem {
  /** The item's kind, ":" and its key. */
  id: string;
  label: string;
  description?: string | null;
  category: string;
  icon: LucideIcon;
  /** The thing's own emoji or picture, drawn in place of `icon` where it has one. */
  ownIcon?: Omit<IconRequest, 'workspaceId'>;
  shortcut?: string | null;
  /** Tells it from others of its name. */
  time?: number;
  /** Further texts that the filter matches. */
  keywords?: string[];
  /** What it holds. Whatever is named so comes first. */
  content?: string | null;
  /** Whether it does something at once, where others only lead somewhere. */
  isCommand?: boolean;
  onSelect: () => void;
}
