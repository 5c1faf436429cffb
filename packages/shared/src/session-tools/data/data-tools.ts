/*
 * Gathers the tools that bring files into a session, each of them built anew for the scope it is
 * given.
 */
import { createDownloadRemoteFileTool } from '../downloads/download-tool';
import type { SessionToolFamily } from '../tool-family';
import { createTransformDataTool } from './transform-data-tool';

export const dataTools: SessionToolFamily = {
  createTools: (scope) => [createTransformDataTool(scope), createDownloadRemoteFileTool(scope)],
};
