import type { AccountSlug, ActionCard } from '@ostral/action-cards-core/action-card';
import { type AttachmentRef, attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { create } from 'zustand';

const DRAFT_FIELDS = ['to', 'cc', 'bcc', 'subject', 'message'] as const;
export type DraftField = (typeof DRAFT_FIELDS)[number];
export type DraftToggle = 'recipientsExpanded' | 'showCc' | 'showBcc';
export type SendResult = 'succeeded' | 'failed' | null;

/** Told apart by identity, as the user may pick the same account twice. */
export interface AccountSwitch {
  to: AccountSlug;
}

interface ActionCardDraft {
  fields: Partial<Record<DraftField, string>>;
  /** The card that has taken over each text of `fields`, unless the user has typed on since. */
  saved: Partial<Record<DraftField, ActionCard>>;
  /** Which of the places that show the card the latest text was typed in. */
  typedIn?: string;
  toggles: Partial<Record<DraftToggle, boolean>>;
  /** Asked of the main process, and not yet seen in the card list. Until then nothing can be sent. */
  accountSwitch: AccountSwitch | null;
  pendingSend: boolean;
  sendResult: SendResult;
  /** The list as this page shows it; null while that is the stored one. */
  attachments: AttachmentRef[] | null;
  uploadingCount: number;
}

const EMPTY_ACTION_CARD_DRAFT: ActionCardDraft = Object.freeze({
  fields: {},
  saved: {},
  toggles: {},
  accountSwitch: null,
  pendingSend: false,
  sendResult: null,
  attachments: null,
  uploadingCount: 0,
});

/** The unsent work on each card, by its id, so that every screen shows the same edits. */
const useActionCardDraftStore = create<{ cards: ReadonlyMap<string, ActionCardDraft> }>(() => ({
  cards: new Map(),
}));

export function useCardDraft(cardId: string): ActionCardDraft {
  return useActionCardDraftStore(({ cards }) => cards.get(cardId) ?? EMPTY_ACTION_CARD_DRAFT);
}

export function getCardDraft(cardId: string): ActionCardDraft {
  return useActionCardDraftStore.getState().cards.get(cardId) ?? EMPTY_ACTION_CARD_DRAFT;
}

export function storedAttachments({ params }: ActionCard): AttachmentRef[] {
  return attachmentsOf(params);
}

export function effectiveAttachments(draft: ActionCardDraft, card: ActionCard): AttachmentRef[] {
  return draft.attachments ?? storedAttachments(card);
}

function isEmpty({ fields, saved: _, typedIn: __, toggles, ...state }: ActionCardDraft): boolean {
  return Object.keys({ ...fields, ...toggles }).length === 0 && !Object.values(state).some(Boolean);
}

function update(cardId: string, change: (draft: ActionCardDraft) => Partial<ActionCardDraft>): void {
  const before = getCardDraft(cardId);
  const after = { ...before, ...change(before) };
  const cards = new Map(useActionCardDraftStore.getState().cards);
  if (isEmpty(after)) cards.delete(cardId);
  else cards.set(cardId, after);
  useActionCardDraftStore.setState({ cards });
}

function haveSameIds(left: AttachmentRef[], right: AttachmentRef[]): boolean {
  return left.length === right.length && left.every(({ id }) => right.some((other) => other.id === id));
}

/** The param that holds what is typed in the field. */
export function paramOf(name: string): string {
  return name === 'to' || name === 'subject' ? 'destination' : name;
}

const says = ({ params }: ActionCard, name: DraftField) => JSON.stringify(params[paramOf(name)]);

function without<Value>(record: Partial<Record<DraftField, Value>>, names: readonly string[]) {
  return Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));
}

export function unsavedFields({ fields, saved }: ActionCardDraft): DraftField[] {
  return DRAFT_FIELDS.filter((name) => fields[name] !== undefined && !saved[name]);
}

/** What a card has taken over gives way once somebody else has changed it there. What is being typed stands. */
function forgetReplacedTexts(card: ActionCard): void {
  const { saved } = getCardDraft(card.id);
  const replaced = DRAFT_FIELDS.filter((name) => {
    const last = saved[name];
    // A list that was asked for before the save can arrive after it.
    return (
      last && card.latestEventCreatedAt >= last.latestEventCreatedAt && says(card, name) !== says(last, name)
    );
  });
  if (replaced.length > 0)
    update(card.id, ({ fields, saved }) => ({
      fields: without(fields, replaced),
      saved: without(saved, replaced),
    }));
}

function reconcileCard(card: ActionCard): void {
  forgetReplacedTexts(card);
  const { attachments, uploadingCount } = getCardDraft(card.id);
  if (attachments && uploadingCount === 0 && haveSameIds(attachments, storedAttachments(card)))
    update(card.id, () => ({ attachments: null }));
}

export const cardDrafts = {
  /** A field that is left reports its text again, which is no change. */
  setField: (cardId: string, name: DraftField, text: string, typedIn?: string) =>
    update(cardId, ({ fields, saved }) =>
      fields[name] === text
        ? {}
        : { fields: { ...fields, [name]: text }, saved: without(saved, [name]), typedIn },
    ),
  /** `card` has taken over these fields of `texts`. The user may have typed on since. */
  setSaved: (card: ActionCard, names: DraftField[], texts: ActionCardDraft['fields']) =>
    update(card.id, ({ fields, saved }) => {
      const same = names.filter((name) => texts[name] === fields[name]);
      return { saved: { ...saved, ...Object.fromEntries(same.map((name) => [name, card])) } };
    }),
  setToggle: (cardId: string, name: DraftToggle, isOn: boolean) =>
    update(cardId, ({ toggles }) => ({ toggles: { ...toggles, [name]: isOn } })),
  setAccountSwitch: (cardId: string, accountSwitch: AccountSwitch | null) =>
    update(cardId, () => ({ accountSwitch })),
  setPendingSend: (cardId: string, pendingSend: boolean) => update(cardId, () => ({ pendingSend })),
  setSendResult: (cardId: string, sendResult: SendResult) => update(cardId, () => ({ sendResult })),
  setAttachments: (card: ActionCard, change: (shown: AttachmentRef[]) => AttachmentRef[]) =>
    update(card.id, (draft) => ({ attachments: change(effectiveAttachments(draft, card)) })),
  forgetAttachments: (cardId: string) => update(cardId, () => ({ attachments: null })),
  adjustUploading: (cardId: string, step: number) =>
    update(cardId, ({ uploadingCount }) => ({ uploadingCount: Math.max(0, uploadingCount + step) })),
  /** For a card that was dismissed. The list only loses such a card, as it does at a change of workspace. */
  discard: (cardId: string) => update(cardId, () => EMPTY_ACTION_CARD_DRAFT),

  /** Lets go of the local state that a new card list has caught up with. */
  reconcile(listed: readonly ActionCard[]): void {
    for (const card of listed) {
      if (!useActionCardDraftStore.getState().cards.has(card.id)) continue;
      if (OPEN_STATUSES.includes(card.status)) reconcileCard(card);
      else cardDrafts.discard(card.id);
    }
  },
};
