/*
 * Draws the icon of an app source: `useEntityIcon` resolves the app's id and icon value to a
 * descriptor, and `EntityIcon` draws it with the size and style options passed through.
 */
import { Globe, HardDrive, Plug } from 'lucide-react';
import type { ComponentType } from 'react';
import { EntityIcon, type EntityIconLook } from './entity-icon';
import { McpLogoIcon } from './mcp-logo-icon';
import { useEntityIcon } from './use-entity-icon';

/**
 * A missing or unlisted kind finds no entry here and gets `Plug`.
 */
const ICONS_BY_KIND: Record<string, ComponentType<{ className?: string }>> = {
  mcp: McpLogoIcon,
  api: Globe,
  local: HardDrive,
};

interface AppSourceIconProps extends EntityIconLook {
  workspaceId?: string | null;
  app: { id: string; name: string; icon?: string | null; kind?: string };
}

export function AppSourceIcon({ workspaceId, app, ...look }: AppSourceIconProps) {
  // The hook is called without a workspace too, under a fixed placeholder id.
  const icon = useEntityIcon({
    workspaceId: workspaceId ?? 'no-workspace',
    entityType: 'source',
    identifier: app.id,
    iconValue: app.icon ?? undefined,
  });
  return (
    <EntityIcon icon={icon} alt={app.name} fallbackIcon={ICONS_BY_KIND[app.kind ?? ''] ?? Plug} {...look} />
  );
}
