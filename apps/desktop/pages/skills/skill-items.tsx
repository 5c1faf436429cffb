/*
 * Draws a skill as a picture card or as a compact row, each of which runs the workflow on a click
 * and has a menu beside its name. Both take the pending state from useAsyncAction and pass it to a
 * shared run button whose click area is stretched over the item. The card also tracks hover, focus
 * and the open menu to decide when its preview is active.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { Play, Sparkles } from 'lucide-react';
import { createElement, useState } from 'react';
import { previewTileFor } from '../onboarding/previews/preview-tiles';
import { type PreviewTileProps, WorkflowPreview } from '../onboarding/previews/workflow-preview';
import { tryWorkflow } from '../stores/session/try-workflow';
import { useAsyncAction } from '../telemetry/use-async-action';
import { cn } from '../ui/cn';
import { Spinner } from '../ui/spinner';
import { RequiredApps } from './required-apps';
import { skillDescription } from './skill-file';
import { SKILL_CARD, SKILL_CARD_TEXT, SKILL_ROW, SKILL_ROW_TILE } from './skill-item-style';
import { SkillMenu } from './skill-menu';

interface SkillItemProps {
  skill: LoadedSkill;
  onViewDetails: () => void;
}

/** The name is the item's button, and covers all of it. The menu lies beside it, so that using that never starts a run. */
function RunButton({ name, pending, onRun }: { name: string; pending: boolean; onRun: () => void }) {
  // The ::after layer fills the nearest positioned ancestor, which is the item itself, since the
  // card and row styles are both relative. Making the button or a wrapper around it relative would
  // shrink the click area to that element. A pending run sets aria-busy but does not disable the
  // button.
  return (
    <button
      type="button"
      aria-label={`Run workflow ${name}`}
      aria-busy={pending}
      className="min-w-0 truncate text-left font-medium outline-none after:absolute after:inset-0 after:rounded-xl after:ring-ring after:ring-inset focus-visible:after:ring-1"
      onClick={() => onRun()}
    >
      {name}
    </button>
  );
}

/**
 * Stands in for skills that have no preview tile of their own, and takes the same props so that
 * the card can treat both alike.
 */
function GenericPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props}>
      <Sparkles className="absolute inset-0 m-auto size-9 stroke-1 text-foreground/30" />
    </WorkflowPreview>
  );
}

/** A skill as a card with its picture. */
export function SkillCardMenu({ skill, onViewDetails }: SkillItemProps) {
  const { trigger, pending } = useAsyncAction(() => tryWorkflow(skill));
  const [hovered, setHovered] = useState(false);
  // React's focus and blur events bubble, so the handlers on the list item also notice focus on
  // the buttons inside it.
  const [focused, setFocused] = useState(false);
  // Keeps the card active while its menu is open, even when the pointer or the focus has moved off
  // the card.
  const [menuOpen, setMenuOpen] = useState(false);
  // Pending is included so that the "Starting…" label stays visible after the pointer leaves.
  const active = hovered || focused || menuOpen || pending;

  // The picture is looked up by previewId, or by slug when there is none, with the generic preview
  // as the last choice. createElement is used because the component is the result of that
  // expression. The label over the picture is hidden from screen readers, as the run button
  // already names the action. The app icons let clicks through to the run button.
  return (
    <li
      className={SKILL_CARD}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
    >
      <div className="relative">
        {createElement(previewTileFor(skill.metadata.previewId ?? skill.slug) ?? GenericPreview, { active })}
        <span
          aria-hidden
          className={cn(
            'absolute bottom-2 left-2 flex h-6 items-center gap-1.5 rounded-full bg-foreground px-2.5 font-medium text-background text-xs transition-opacity',
            !active && 'opacity-0',
          )}
        >
          {pending ? <Spinner /> : <Play className="size-2.5 fill-current" />}
          {pending ? 'Starting…' : 'Run workflow'}
        </span>
      </div>
      <div className="mt-1 flex items-center justify-between gap-2 pl-1.5">
        <RunButton name={skill.metadata.name} pending={pending} onRun={trigger} />
        <SkillMenu skill={skill} onViewDetails={onViewDetails} onOpenChange={setMenuOpen} />
      </div>
      <p className={SKILL_CARD_TEXT}>{skillDescription(skill)}</p>
      <RequiredApps skill={skill} className="pointer-events-none p-1.5" />
    </li>
  );
}

/** A skill as a row of the list view. */
export function SkillCard({ skill, onViewDetails }: SkillItemProps) {
  // Needs no hover or focus state, because the row has no preview to animate; a spinner next to
  // the name shows that a run is starting.
  const { trigger, pending } = useAsyncAction(() => tryWorkflow(skill));
  return (
    <li className={SKILL_ROW}>
      <span className={cn(SKILL_ROW_TILE, 'bg-foreground/5')}>
        <Sparkles className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <RunButton name={skill.metadata.name} pending={pending} onRun={trigger} />
          {pending && <Spinner />}
        </div>
        <p className="truncate text-muted-foreground text-xs">{skillDescription(skill)}</p>
      </div>
      <RequiredApps skill={skill} className="pointer-events-none max-sm:hidden" />
      <SkillMenu skill={skill} onViewDetails={onViewDetails} />
    </li>
  );
}
