/*
 * Ties each component's identifier to the tool whose calls it shows and to a kind of transcript
 * entry. The list and the set of names below are derived from that one table, so an entry added
 * there reaches both.
 */
import { ASK_USER_QUESTION_TOOL_NAME } from './ask-user-question';
import { TALK_TO_REAL_HUMAN_TOOL_NAME } from './talk-to-real-human';
import { PRESENT_WORKFLOW_CARDS_TOOL_NAME } from './workflow-cards';

const OSTRAL_ASK_USER_QUESTION_COMPONENT = 'ostral.component.ask_user_question';
const OSTRAL_WORKFLOW_PICKER_COMPONENT = 'ostral.component.workflow_picker';
const OSTRAL_TALK_TO_REAL_HUMAN_COMPONENT = 'ostral.component.talk_to_real_human';

/** The tools whose calls are shown as interactive components instead of tool rows. */
export const OSTRAL_COMPONENT_REGISTRY = {
  [OSTRAL_ASK_USER_QUESTION_COMPONENT]: {
    sourceToolName: ASK_USER_QUESTION_TOOL_NAME,
    transcriptKind: 'ask-user-question',
  },
  [OSTRAL_WORKFLOW_PICKER_COMPONENT]: {
    sourceToolName: PRESENT_WORKFLOW_CARDS_TOOL_NAME,
    transcriptKind: 'workflow-picker',
  },
  [OSTRAL_TALK_TO_REAL_HUMAN_COMPONENT]: {
    sourceToolName: TALK_TO_REAL_HUMAN_TOOL_NAME,
    transcriptKind: 'talk-to-real-human',
  },
} as const;

export const OSTRAL_COMPONENT_DEFINITIONS = Object.values(OSTRAL_COMPONENT_REGISTRY);

/**
 * Typed by `string` so that it can be asked about any recorded name. The look-up is by exact
 * spelling.
 */
export const OSTRAL_COMPONENT_TOOL_NAMES: ReadonlySet<string> = new Set(
  OSTRAL_COMPONENT_DEFINITIONS.map(({ sourceToolName }) => sourceToolName),
);
