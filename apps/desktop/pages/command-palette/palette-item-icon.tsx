/*
 * Draws the icon of a palette row: the item's own where it has one, otherwise the general one of
 * its source.
 */
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { EntityIcon } from '../ui/icons/entity-icon';
import { useEntityIcon } from '../ui/icons/use-entity-icon';
import type { PaletteItem } from './palette-item';

export function PaletteItemIcon({ item: { id, icon: Icon, ownIcon } }: { item: PaletteItem }) {
  const workspaceId = useActiveWorkspaceId() ?? 'no-workspace';
  // Spread last, ownIcon replaces the entity type and identifier given before it; the workspace
  // stays.
  const icon = useEntityIcon({ workspaceId, entityType: 'palette', identifier: id, ...ownIcon });
  return (
    <span aria-hidden className="flex">
      <EntityIcon icon={icon} size="sm" chromeless fallbackIcon={Icon} fallback={<Icon />} />
    </span>
  );
}
