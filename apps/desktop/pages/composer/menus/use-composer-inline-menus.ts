import type { LabelConfig } from '@ostral/core/labels/label-config';
import { toAppMentionBadge } from '@ostral/core/mentions/app-mention-badges';
import type { AppMentionItem } from '@ostral/core/mentions/app-mention-items';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import { type RefObject, useId, useState } from 'react';
import type { RichInputHandle } from '../rich-input/rich-input-handle';
import type { InlineMenuProps } from './inline-menu';
import {
  filterAppMentionItems,
  filterNamedItems,
  findInlineTrigger,
  type InlineTriggerState,
} from './menu-matching';
import { addLabelRow, appMentionRow, labelRow, workflowRow } from './menu-rows';

const LINE_HEIGHT = 20;

interface InlineMenusOptions {
  inputRef: RefObject<RichInputHandle | null>;
  input: string;
  appItems: readonly AppMentionItem[];
  labels: readonly LabelConfig[];
  skills: readonly LoadedSkill[];
  currentLabel?: string | null;
  editInput: (text: string, caret: number) => void;
  onBadgeCreated: (badge: ContentBadge) => void;
  onLabelSelect?: (labelId: string | undefined) => void;
  onAddLabel?: (name: string) => void;
}

type OpenTrigger = InlineTriggerState & Pick<InlineMenuProps, 'position' | 'selectedIndex'>;

function caretPosition(input: RichInputHandle, textBeforeCaret: string): InlineMenuProps['position'] {
  const caretRect = input.getCaretRect();
  if (caretRect) return { x: caretRect.x, y: caretRect.y };
  const { left, top } = input.getBoundingClientRect();
  return { x: left, y: top + LINE_HEIGHT * textBeforeCaret.split('\n').length };
}

/** The @, # and / menus. `menu` is present only while there is something to show. */
export function useComposerInlineMenus(options: InlineMenusOptions) {
  const { inputRef, input, appItems, labels, skills, currentLabel, editInput, onLabelSelect, onAddLabel } =
    options;
  const listId = useId();
  const [trigger, setTrigger] = useState<OpenTrigger>();
  const close = () => setTrigger(undefined);

  function handleInputChange(text: string, caret: number): void {
    const found = findInlineTrigger(text, caret);
    const handle = inputRef.current;
    setTrigger(
      found && handle
        ? {
            ...found,
            position: caretPosition(handle, text.slice(0, caret)),
            // Behind other words it may be an option, as in "ipconfig /all": Enter sends until a row is chosen.
            selectedIndex: found.kind === 'workflow' && text.slice(0, found.matchStart).trim() ? -1 : 0,
          }
        : undefined,
    );
  }

  function describeMenu({
    kind,
    matchStart,
    filter,
  }: InlineTriggerState): Pick<InlineMenuProps, 'label' | 'hasHeading' | 'rows'> | undefined {
    const before = input.slice(0, matchStart);
    const after = input.slice(matchStart + 1 + filter.length);

    function insert(word: string): void {
      editInput(`${before}${word}${after.startsWith(' ') ? '' : ' '}${after}`, matchStart + word.length + 1);
      close();
    }
    function removeTrigger(): void {
      editInput((before + after).trim(), before.trimStart().length);
      close();
    }

    if (kind === 'app') {
      const rows = filterAppMentionItems(appItems, filter).map((item) =>
        appMentionRow(item, () => {
          insert(item.alias);
          options.onBadgeCreated(toAppMentionBadge(item, matchStart));
        }),
      );
      // Words that follow a mention are the sentence going on, not a search that found nothing.
      const isSearch = /\s/.test(filter) ? rows.length > 0 && filter.trim() !== '' : appItems.length > 0;
      return isSearch ? { label: 'Connected apps', hasHeading: true, rows } : undefined;
    }
    if (kind === 'workflow') {
      // With the whole command typed there is nothing to choose, and Enter sends it.
      if (skills.some(({ slug }) => slug === filter.toLowerCase())) return undefined;
      const matches = filterNamedItems(
        skills,
        ({ metadata }) => metadata.name,
        filter,
        ({ slug }) => slug,
      );
      const rows = matches.map((skill) => workflowRow(skill, () => insert(`/${skill.slug}`)));
      return rows.length > 0 ? { label: 'Workflows', rows } : undefined;
    }
    // The Enter that sends "see #12" must not take the number for a new label, nor "#5" for the label "5a".
    const isNumber = /^\d+$/.test(filter);
    const rows = filterNamedItems(labels, ({ name }) => name, filter)
      .filter(({ name }) => !isNumber || name === filter)
      .map((label) =>
        labelRow(label, label.id === currentLabel, () => {
          removeTrigger();
          onLabelSelect?.(label.id === currentLabel ? undefined : label.id);
        }),
      );
    // In a sentence, it is a channel or a hashtag, as in "Post it in #general".
    if (rows.length === 0 && onAddLabel && !isNumber && before.trim() === '')
      rows.push(
        addLabelRow(() => {
          removeTrigger();
          onAddLabel(filter);
        }),
      );
    return rows.length > 0 ? { label: 'Labels', rows } : undefined;
  }

  // A send or a dictation replaces the text without an edit.
  const isCurrent =
    trigger && input.length > trigger.matchStart && input.startsWith(trigger.filter, trigger.matchStart + 1);
  const content = isCurrent ? describeMenu(trigger) : undefined;
  const menu: InlineMenuProps | undefined = trigger &&
    content && {
      ...content,
      listId,
      position: trigger.position,
      selectedIndex: trigger.selectedIndex,
      onSelectionChange: (selectedIndex) => setTrigger({ ...trigger, selectedIndex }),
      onClose: close,
    };
  return { menu, handleInputChange, close };
}
