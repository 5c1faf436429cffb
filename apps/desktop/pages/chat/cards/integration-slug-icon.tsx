import { isEmoji } from '@ostral/core/icons/icon-values';
import { Blocks } from 'lucide-react';
import { useIntegrations } from '../../stores/data/data-hooks';
import { EntityIcon } from '../../ui/icons/entity-icon';
import { FALLBACK_ICON, type IconDescriptor } from '../../ui/icons/icon-descriptor';

function describeIcon(value: string | undefined): IconDescriptor {
  if (!value) return FALLBACK_ICON;
  return { kind: isEmoji(value) ? 'emoji' : 'file', value, colorable: false };
}

export function IntegrationSlugIcon({ slug }: { slug: string }) {
  const app = useIntegrations().data.find(({ id }) => id === slug);
  return (
    <EntityIcon
      chromeless
      size="sm"
      icon={describeIcon(app?.icon)}
      fallbackIcon={Blocks}
      alt={app?.name ?? slug}
    />
  );
}
