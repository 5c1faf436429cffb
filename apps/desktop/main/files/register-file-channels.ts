import { registerAttachmentChannels } from './attachment-channels';
import type { FileChannelDeps } from './file-channel-deps';
import { registerLocalFileChannels } from './local-file-channels';
import { registerSessionFileChannels } from './session-file-channels';

/** Everything that pages, which cannot touch the file system, may do with files. */
export function registerFileChannels(deps: FileChannelDeps): void {
  registerLocalFileChannels(deps.host);
  registerSessionFileChannels(deps);
  registerAttachmentChannels(deps);
}
