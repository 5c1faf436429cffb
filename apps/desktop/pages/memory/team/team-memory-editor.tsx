/*
 * Draws the detail of one team memory: name, description, save state and options menu in a header,
 * with the body below. It sends no requests itself: changes to the name and description and the
 * deletion go up through callbacks, while the text and its save state belong to the draft, which
 * the indicator and the body share.
 */
import type { TeamMemory } from '@ostral/core/account/team-memory';
import { Pencil } from 'lucide-react';
import { useStore } from 'zustand';
import { DropdownItem } from '../../ui/dropdown-menu';
import { TextInput } from '../../ui/text-input';
import { TwoStepDeleteItem } from '../../ui/two-step-delete-item';
import { useInlineRename } from '../../ui/use-inline-rename';
import { MemoryBody } from '../memory-body';
import { MemoryDetailHeader } from '../memory-detail-header';
import type { MemoryDraft, MemorySaveState } from '../memory-draft';
import { MemoryDropdown } from '../memory-menu';
import { TeamMemoryDescription } from './team-memory-description';

/**
 * The Record type makes the compiler ask for a label whenever a save state is added.
 */
const SAVE_LABELS: Record<MemorySaveState, string> = {
  idle: '',
  unsaved: 'Editing...',
  saving: 'Saving...',
  saved: 'Saved',
  error: 'Save failed',
};

/**
 * Subscribes to the save state on its own, so that a step from unsaved to saving redraws this
 * label and not the whole editor. The data attribute carries the state to the classes that color
 * it, and the status role lets screen readers announce it.
 */
function SaveIndicator({ draft }: { draft: MemoryDraft }) {
  const state = useStore(draft.saveState);
  return (
    <span
      role="status"
      data-state={state}
      className="text-muted-foreground text-xs data-[state=error]:text-destructive-text data-[state=saved]:text-success-text"
    >
      {SAVE_LABELS[state]}
    </span>
  );
}

interface TeamMemoryEditorProps {
  memory: TeamMemory;
  draft: MemoryDraft;
  onRename: (name: string) => unknown;
  /**
   * Null clears the description.
   */
  onDescribe: (description: string | null) => void;
  onDelete: () => void;
}

/**
 * A rename starts with a double-click on the title or from the menu. The second way needs care
 * with focus: a closing menu gives focus back to its button, which would take it from the name
 * field, so the menu's close handler comes from the same hook that was told the edit began there.
 */
export function TeamMemoryEditor({ memory, draft, onRename, onDescribe, onDelete }: TeamMemoryEditorProps) {
  const rename = useInlineRename({ value: memory.name, onCommit: onRename });
  return (
    <>
      <MemoryDetailHeader
        actions={
          <>
            <SaveIndicator draft={draft} />
            <MemoryDropdown onCloseAutoFocus={rename.handleMenuCloseAutoFocus}>
              <DropdownItem onSelect={() => rename.startEdit({ fromMenu: true })}>
                <Pencil />
                Rename
              </DropdownItem>
              <TwoStepDeleteItem onDelete={onDelete} />
            </MemoryDropdown>
          </>
        }
      >
        {rename.editing ? (
          <TextInput aria-label="Rename memory" className="h-6 w-75 px-1.5" {...rename.inputProps} />
        ) : (
          <h1
            title="Double-click to rename"
            className="truncate font-semibold text-base"
            {...rename.triggerProps}
          >
            {memory.name}
          </h1>
        )}
        <TeamMemoryDescription description={memory.description} onCommit={onDescribe} />
      </MemoryDetailHeader>
      <MemoryBody draft={draft} />
    </>
  );
}
