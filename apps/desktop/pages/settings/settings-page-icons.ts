/*
 * Gives each settings page its icon in the navigator. The `Record` type makes a missing page a
 * type error, so a new `SettingsSubpage` needs an entry here.
 */
import type { SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import {
  Building2,
  Cable,
  ChartColumn,
  CircleUser,
  CloudUpload,
  Gift,
  HeartPulse,
  ListTodo,
  type LucideIcon,
  Settings,
  Smartphone,
  Tag,
} from 'lucide-react';

export const settingsPageIcons: Record<SettingsSubpage, LucideIcon> = {
  app: Settings,
  tasks: ListTodo,
  preferences: CircleUser,
  heartbeat: HeartPulse,
  workspace: Building2,
  labels: Tag,
  usage: ChartColumn,
  referrals: Gift,
  'sync-to-web': CloudUpload,
  'mcp-servers': Cable,
  'mobile-companion': Smartphone,
};
