/*
 * Offers the creation of a workflow as a card and as a row, in the styles of the skill items so
 * that it lines up with them in either view. Both call the same callback and keep no state.
 */
import { Plus } from 'lucide-react';
import { cn } from '../ui/cn';
import { SKILL_CARD, SKILL_CARD_TEXT, SKILL_ROW, SKILL_ROW_TILE } from './skill-item-style';

/**
 * Shared by both forms, so the dashed outline around the plus sign stays the same in each.
 */
const DASHED = 'border border-foreground/25 border-dashed';

/**
 * The aria-label replaces the heading and description as the button's spoken name. onCreate is
 * wrapped so that it does not receive the click event.
 */
export function NewWorkflowCard({ onCreate }: { onCreate: () => void }) {
  return (
    <li className="grid">
      <button
        type="button"
        aria-label="Create new workflow"
        className={cn(SKILL_CARD, 'focus-ring')}
        onClick={() => onCreate()}
      >
        <span className="flex h-[150px] w-full items-center justify-center rounded-[4px] bg-foreground/3">
          <span className={cn(DASHED, 'rounded-full p-3 text-muted-foreground')}>
            <Plus className="size-5" />
          </span>
        </span>
        <span className="mt-1 px-1.5 font-medium leading-6">New workflow</span>
        <span className={SKILL_CARD_TEXT}>
          Create a reusable workflow to teach your agent specialized behaviors.
        </span>
      </button>
    </li>
  );
}

/**
 * Has no aria-label, so its spoken name is made up of the two texts inside.
 */
export function NewWorkflowRow({ onCreate }: { onCreate: () => void }) {
  return (
    <li>
      <button type="button" className={cn(SKILL_ROW, 'focus-ring')} onClick={() => onCreate()}>
        <span className={cn(SKILL_ROW_TILE, DASHED)}>
          <Plus className="size-4" />
        </span>
        <span>
          <span className="block font-medium">New workflow</span>
          <span className="block text-muted-foreground text-xs">Create a reusable workflow.</span>
        </span>
      </button>
    </li>
  );
}
