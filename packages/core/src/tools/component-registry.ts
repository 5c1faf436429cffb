import { PRESENT_WORK_RESULT_TOOL_NAME } from '../work-results/work-result';
import { ASK_USER_QUESTION_TOOL_NAME } from './ask-user-question';
import { CONNECT_SOURCE_TOOL_NAME } from './connect-source';
import { SUGGEST_SCHEDULE_TOOL_NAME } from './suggest-schedule';
import { TALK_TO_REAL_HUMAN_TOOL_NAME } from './talk-to-real-human';
import { PRESENT_WORKFLOW_CARDS_TOOL_NAME } from './workflow-cards';

export const OSTRAL_ASK_USER_QUESTION_COMPONENT = 'ostral.component.ask_user_question';
export const OSTRAL_WORKFLOW_PICKER_COMPONENT = 'ostral.component.workflow_picker';
export const OSTRAL_TALK_TO_REAL_HUMAN_COMPONENT = 'ostral.component.talk_to_real_human';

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

export const OSTRAL_COMPONENT_TOOL_NAMES: ReadonlySet<string> = new Set(
  OSTRAL_COMPONENT_DEFINITIONS.map(({ sourceToolName }) => sourceToolName),
);

/** The tools whose calls are shown as cards instead of tool rows. */
export const OSTRAL_TOOL_CALL_RENDERING_DEFINITIONS = [
  { kind: 'connect-source', sourceToolNames: [CONNECT_SOURCE_TOOL_NAME] },
  { kind: 'work-result', sourceToolNames: [PRESENT_WORK_RESULT_TOOL_NAME] },
  { kind: 'schedule-suggestion', sourceToolNames: [SUGGEST_SCHEDULE_TOOL_NAME] },
] as const;

export const OSTRAL_TOOL_CALL_RENDERING_TOOL_NAMES: ReadonlySet<string> = new Set(
  OSTRAL_TOOL_CALL_RENDERING_DEFINITIONS.flatMap(({ sourceToolNames }) => sourceToolNames),
);
