import type { SessionToolFamily } from './tool-family';
import { validationTools } from './validation/validation-tools';

/** In the order in which the agent is offered their tools. */
export const SESSION_TOOL_FAMILIES: readonly SessionToolFamily[] = [validationTools];
