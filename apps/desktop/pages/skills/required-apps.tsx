import type { LoadedSkill } from '@ostral/core/skills/skill';
import { Blocks } from 'lucide-react';
import { SourceIcon } from '../sources/source-icon';
import { useIntegrations } from '../stores/data/data-hooks';
import { cn } from '../ui/cn';

const MAX_TILES = 4;
const PLAIN_TILE =
  'flex h-5 min-w-5 items-center justify-center rounded-sm bg-foreground/5 px-0.5 text-2xs text-muted-foreground';

/** The apps that a skill needs, as far as the catalog knows them. They take their colours while their card is hovered. */
export function RequiredApps({ skill, className }: { skill: LoadedSkill; className?: string }) {
  const { data: integrations } = useIntegrations();
  const apps = (skill.metadata.requiredSources ?? []).flatMap(
    (id) => integrations.find((app) => app.id === id) ?? [],
  );
  return (
    <div className={cn('flex items-center gap-1', className)}>
      {apps.slice(0, MAX_TILES).map(({ id, name, icon }) => (
        <span key={id} role="img" aria-label={name} className="flex">
          <SourceIcon name={name} icon={icon} size="sm" dimmed />
        </span>
      ))}
      {apps.length > MAX_TILES && <span className={PLAIN_TILE}>+{apps.length - MAX_TILES}</span>}
      {apps.length === 0 && (
        <span className={PLAIN_TILE}>
          <Blocks className="size-3" />
        </span>
      )}
    </div>
  );
}
