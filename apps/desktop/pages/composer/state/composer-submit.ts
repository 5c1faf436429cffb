/*
 * Turns the draft into one outgoing message. The function made here reads text and files from the
 * draft's refs, stops if there is nothing to send, empties the draft, and then hands the owner the
 * text with its files, skills and app mentions. Lists without entries go out as undefined.
 */
import { findAppMentions } from '@ostral/core/mentions/app-mention-badges';
import type { AppMentionItem } from '@ostral/core/mentions/app-mention-items';
import { extractMessageReferences } from '@ostral/core/mentions/mention-tokens';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { ComposerSubmitHandler, SubmitOptions } from '../composer-props';
import type { ComposerState } from './use-composer-state';

type SkillNames = Pick<LoadedSkill, 'slug' | 'sdkCommand'>;

/** The skills that a text names, by token or by slash word. */
export function resolveSkillSlugs(text: string, skills: readonly SkillNames[]): string[] {
  // Both names of a skill lead to its slug, in lower case. Where two skills share a name, the
  // later one wins.
  const slugsByName = new Map(
    skills.flatMap(({ slug, sdkCommand }) =>
      [slug, sdkCommand].map((name) => [name.toLowerCase(), slug] as const),
    ),
  );
  // The slash must open the text or follow white space: "/usr/bin" yields "usr" but not "bin".
  // Words that name no skill drop out below.
  const slashWords = text.match(/(?<=(?:^|\s)\/)[\w.:-]+/g) ?? [];
  const byToken = extractMessageReferences(text, [...slugsByName.values()], []).skills;
  return [
    ...new Set([...byToken, ...slashWords.flatMap((word) => slugsByName.get(word.toLowerCase()) ?? [])]),
  ];
}

interface ComposerSubmitDeps {
  draft: ComposerState;
  isRefused: boolean;
  skills: readonly SkillNames[];
  appItems: readonly AppMentionItem[];
  prepareForSubmit: () => void;
  onSubmit?: ComposerSubmitHandler;
}

const unlessEmpty = <Item>(items: Item[]) => (items.length > 0 ? items : undefined);

/** The function answers whether the draft was sent. */
export function createComposerSubmit({
  draft,
  isRefused,
  skills,
  appItems,
  prepareForSubmit,
  onSubmit,
}: ComposerSubmitDeps) {
  return (options?: SubmitOptions): boolean => {
    const text = draft.currentInputValueRef.current.trim();
    const attachments = [...draft.attachmentsRef.current];
    if (isRefused || (text === '' && attachments.length === 0)) return false;
    prepareForSubmit();
    // Cleared first, so that an owner who refuses the message can put it back.
    draft.setInput('');
    // Cancels the delayed report that setInput has just started, so the owner hears of the empty
    // draft before the message arrives.
    draft.flushInput();
    draft.commitAttachments(() => []);
    onSubmit?.(
      text,
      unlessEmpty(attachments),
      unlessEmpty(resolveSkillSlugs(text, skills)),
      options,
      unlessEmpty(findAppMentions(text, appItems)),
    );
    return true;
  };
}
