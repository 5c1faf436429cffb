/*
 * Shows the apps a skill needs as a short row of icons, with a count for those that do not fit and
 * a neutral tile when it needs none.
 */
import { requiredAppsOf } from '@ostral/core/skills/persona-workflows';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { Blocks } from 'lucide-react';
import { useAppIdentity } from '../sources/app-identity';
import { SourceIcon } from '../sources/source-icon';
import { cn } from '../ui/cn';

/**
 * Counts app icons, not the overflow tile: six apps give four icons and "+2", while exactly four
 * give no extra tile.
 */
const MAX_TILES = 4;
const PLAIN_TILE =
  'flex h-5 min-w-5 items-center justify-center rounded-sm bg-foreground/5 px-0.5 text-2xs text-muted-foreground';

/**
 * A component of its own because useAppIdentity is a hook, which cannot be called in a loop whose
 * length varies. The name labels the icon for screen readers.
 */
function RequiredApp({ slug }: { slug: string }) {
  const { name, icon } = useAppIdentity(slug);
  return (
    <span role="img" aria-label={name} className="flex">
      <SourceIcon name={name} icon={icon} size="sm" dimmed />
    </span>
  );
}

/** The apps that a skill needs. They take their colours while their card is hovered. */
export function RequiredApps({ skill, className }: { skill: LoadedSkill; className?: string }) {
  const apps = requiredAppsOf(skill);
  return (
    <div className={cn('flex items-center gap-1', className)}>
      {apps.slice(0, MAX_TILES).map((slug) => (
        <RequiredApp key={slug} slug={slug} />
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
