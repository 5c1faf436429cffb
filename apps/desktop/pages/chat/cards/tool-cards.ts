import { askUserQuestionCard } from './ask-user-question-card';
import type { ToolCard } from './tool-card';

/** The first card that claims a call shows it. */
export const TOOL_CARDS: readonly ToolCard[] = [askUserQuestionCard];
