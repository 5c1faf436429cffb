/*
 * Draws an integration's icon from the name and icon that useAppIdentity gives for its slug.
 */
import { isEmoji } from '@ostral/core/icons/icon-values';
import { Blocks } from 'lucide-react';
import { useAppIdentity } from '../../sources/app-identity';
import { EntityIcon } from '../../ui/icons/entity-icon';
import { FALLBACK_ICON, type IconDescriptor } from '../../ui/icons/icon-descriptor';

function describeIcon(value: string | undefined): IconDescriptor {
  // An empty string counts as no icon too, or it would become a file descriptor with nothing to
  // load.
  if (!value) return FALLBACK_ICON;
  return { kind: isEmoji(value) ? 'emoji' : 'file', value, colorable: false };
}

export function IntegrationSlugIcon({ slug }: { slug: string }) {
  const { name, icon } = useAppIdentity(slug);
  return <EntityIcon chromeless size="sm" icon={describeIcon(icon)} fallbackIcon={Blocks} alt={name} />;
}
