import { askUserQuestionCard } from './ask-user-question-card';
import { connectSourceToolCard } from './auth/auth-request-slots';
import { talkToRealHumanToolCard } from './human/talk-to-real-human-slot';
import { fiberResultToolCard } from './research/fiber-result-card';
import type { ToolCard } from './tool-card';
import { workResultToolCard } from './work-result/session-work-result-card';
import { workflowPickerToolCard } from './workflows/workflow-picker-tool-card';

/** The first card that claims a call shows it. */
export const TOOL_CARDS: readonly ToolCard[] = [
  askUserQuestionCard,
  workflowPickerToolCard,
  talkToRealHumanToolCard,
  workResultToolCard,
  connectSourceToolCard,
  fiberResultToolCard,
];
