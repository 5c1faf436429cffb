/*
 * Groups the media tools into two families, each with its gate and a function that creates the
 * tools for one session's scope.
 */
import type { SessionToolFamily } from '../tool-family';
import { createEditImageTool, createGenerateImageTool } from './image-tools';
import { createTranscribeAudioTool } from './transcribe-audio-tool';

export const transcriptionTool: SessionToolFamily = {
  gate: 'transcription',
  createTools: (scope) => [createTranscribeAudioTool(scope)],
};

export const imageTools: SessionToolFamily = {
  gate: 'images',
  createTools: (scope) => [createGenerateImageTool(scope), createEditImageTool(scope)],
};
