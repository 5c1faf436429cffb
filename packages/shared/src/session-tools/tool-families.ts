import { appleNotesTools } from './apple-notes/apple-notes-tools';
import { crmTools } from './crm/crm-tools';
import { dataTools } from './data/data-tools';
import { browserWaitTool } from './host/browser-wait-tool';
import { hostTools } from './host/host-tools';
import { iMessageTools } from './imessage/imessage-tools';
import { llmTool } from './llm/llm-tool';
import { imageTools, transcriptionTool } from './media/media-tools';
import { callStatusTool } from './phone/call-status-tool';
import { humanSupportTool, presentationTools } from './presentation/presentation-tools';
import { researchTools } from './research/research-tools';
import type { SessionToolFamily } from './tool-family';
import { validationTools } from './validation/validation-tools';

/** In the order in which the agent is offered their tools. */
export const SESSION_TOOL_FAMILIES: readonly SessionToolFamily[] = [
  validationTools,
  ...hostTools,
  appleNotesTools,
  iMessageTools,
  presentationTools,
  humanSupportTool,
  dataTools,
  transcriptionTool,
  imageTools,
  callStatusTool,
  researchTools,
  crmTools,
  browserWaitTool,
  llmTool,
];
