import { FilesService } from '../../files/files-service';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

/** The agent's way of handing a local file to a connected app. */
export function createFileServices({ sessionManager, backendFetch }: CoreServices & SessionGroup) {
  const filesService = new FilesService(backendFetch);
  sessionManager.connect({ filesService });
  return { filesService };
}
