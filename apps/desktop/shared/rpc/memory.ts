import type { MemoryListEntry } from '@ostral/core/memory/memory-file';

type Done = Record<string, never>;

/** Every `path` is absolute, as `memory.list` gives it. Content is the text after the front matter. */
export interface MemoryRpc {
  'memory.list': {
    params: void;
    result: { dirPath: string; memoryMdPath: string; files: MemoryListEntry[] };
  };
  'memory.read': { params: { path: string }; result: { content: string } };
  /**
   * Creates the file when it does not exist. With `previous`, the text as the caller last read it, it answers a
   * conflict when the text is another by now. `content` is then what reading it gives.
   */
  'memory.write': {
    params: { path: string; content: string; previous?: string };
    result: { content: string };
  };
  'memory.delete': { params: { path: string }; result: Done };
  'memory.setIcon': { params: { path: string; icon: string | null }; result: Done };
  'memory.setName': { params: { path: string; name: string }; result: Done };
}
