import type { SessionToolFamily } from '../tool-family';
import { createEditImageTool, createGenerateImageTool } from './image-tools';
import { createTranscribeAudioTool } from './transcribe-audio-tool';

export const transcriptionTool: SessionToolFamily = {
  gate: 'transcription',
  createTools: ({ sessionId }) => [createTranscribeAudioTool(sessionId)],
};

export const imageTools: SessionToolFamily = {
  gate: 'images',
  createTools: (scope) => [createGenerateImageTool(scope), createEditImageTool(scope)],
};
