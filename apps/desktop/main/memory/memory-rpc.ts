import { existsSync, readFileSync } from 'node:fs';
import { basename, join, normalize, sep } from 'node:path';
import { fail, type IpcFailure, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { MemoryRpc } from '@ostral/contract/rpc/memory';
import { describeMemoryFile, type MemoryFileDescriptor } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import { deleteMemoryFile, getMemoryIndexPath, listMemoryFiles } from './memory-files';
import { replaceBody, stripFrontmatter, upsertFrontmatterField } from './memory-front-matter';

const pathParams = z.object({ path: z.string().min(1) });
const writeParams = pathParams.extend({ content: z.string() });
const iconParams = pathParams.extend({
  icon: z
    .string()
    .regex(/^[a-z0-9-]+$/)
    .nullable(),
});
const nameParams = pathParams.extend({ name: z.string().trim().min(1).max(200) });

const CAPABILITY_BY_ACTION = {
  edit: 'canEdit',
  delete: 'canDelete',
  'change icon': 'canChangeIcon',
  rename: 'canRename',
} as const;

type Action = keyof typeof CAPABILITY_BY_ACTION;

/** The memory file that a page's path names, if the page may do `action` to it. */
function authorize(path: string, action?: Action): IpcResponse<MemoryFileDescriptor> {
  const normalized = normalize(path);
  if (!normalized.startsWith(join(getMemoryDir(), sep))) {
    return fail('permission_denied', 'Path is outside the memory directory');
  }
  const file = describeMemoryFile(basename(normalized), normalized);
  if (!file) return fail('permission_denied', `Unsupported memory file type: ${path}`);
  if (action && !file.capabilities[CAPABILITY_BY_ACTION[action]]) {
    return fail('permission_denied', `Memory file does not allow ${action}: ${path}`);
  }
  return ok(file);
}

function attempt(change: () => void, failure: IpcFailure): IpcResponse<Record<string, never>> {
  try {
    change();
    return ok({});
  } catch {
    return failure;
  }
}

function editFile(path: string, edit: (text: string) => string): void {
  atomicWriteFileSync(path, edit(existsSync(path) ? readFileSync(path, 'utf8') : ''));
}

function setField(path: string, action: Action, key: 'icon' | 'name', value: string | null) {
  const file = authorize(path, action);
  if (!file.ok) return file;
  if (!existsSync(file.data.path)) return fail('resource_not_found', `Memory file not found: ${path}`);
  return attempt(
    () => editFile(file.data.path, (text) => upsertFrontmatterField(text, key, value)),
    fail('internal', `Could not update ${key}: ${path}`),
  );
}

export function createMemoryRpcs(): Handlers<MemoryRpc> {
  return {
    'memory.list': async () =>
      ok({ dirPath: getMemoryDir(), memoryMdPath: getMemoryIndexPath(), files: listMemoryFiles() }),

    'memory.read': async (params) => {
      const { path } = pathParams.parse(params);
      const file = authorize(path);
      if (!file.ok) return file;
      try {
        const text = readFileSync(file.data.path, 'utf8');
        return ok({ content: file.data.format === 'markdown' ? stripFrontmatter(text) : text });
      } catch {
        return fail('resource_not_found', `Could not read file: ${path}`);
      }
    },

    'memory.write': async (params) => {
      const { path, content } = writeParams.parse(params);
      const file = authorize(path, 'edit');
      if (!file.ok) return file;
      return attempt(
        () => editFile(file.data.path, (text) => replaceBody(text, content)),
        fail('internal', `Could not write file: ${path}`),
      );
    },

    'memory.delete': async (params) => {
      const { path } = pathParams.parse(params);
      const file = authorize(path, 'delete');
      if (!file.ok) return file;
      return attempt(
        () => deleteMemoryFile(file.data.path),
        fail('resource_not_found', `Could not delete file: ${path}`),
      );
    },

    'memory.setIcon': async (params) => {
      const { path, icon } = iconParams.parse(params);
      return setField(path, 'change icon', 'icon', icon);
    },

    'memory.setName': async (params) => {
      const { path, name } = nameParams.parse(params);
      return setField(path, 'rename', 'name', name.replace(/[\r\n]+/g, ' '));
    },
  };
}
