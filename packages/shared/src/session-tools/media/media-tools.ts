import type { SessionToolFamily } from '../tool-family';
import { createEditImageTool, createGenerateImageTool } from './image-tools';
import { createTranscribeAudioTool } from './transcribe-audio-tool';

export const mediaTools: SessionToolFamily = {
  createTools: (scope) => [
    createTranscribeAudioTool(scope.sessionId),
    createGenerateImageTool(scope),
    createEditImageTool(scope),
  ],
};
