/*
 * Answers whether a workspace folder exists and reads and writes small images inside a workspace.
 * Both image handlers look up the workspace, then pass the relative path through resolveImage,
 * which alone decides whether it may be touched. Writing shrinks large bitmaps, stores the file
 * and then clears rival icons beside it. Parameters are parsed first, so malformed input throws
 * instead of giving a failure reply.
 */
import { existsSync, readdirSync, readFileSync, unlinkSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { WorkspaceRpc } from '@ostral/contract/rpc/workspace';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { getWorkspacePath } from '@ostral/shared/workspaces/workspace-paths';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';

/**
 * The keys are lowercase because resolveImage lowercases the extension before it compares. They
 * also serve as the list of readable types.
 */
const MEDIA_TYPES: Record<string, string> = {
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.gif': 'image/gif',
};
const READABLE_EXTENSIONS = Object.keys(MEDIA_TYPES);
const WRITABLE_EXTENSIONS = READABLE_EXTENSIONS.filter((extension) => extension !== '.ico');
const MAX_IMAGE_SIDE = 256;

const text = z.string().min(1);
const slugParams = z.object({ slug: text });
const readParams = z.object({ workspaceId: text, relativePath: text });
const writeParams = readParams.extend({ base64: text, mimeType: text });

function resolveImage(
  root: string,
  relativePath: string,
  allowed: string[],
): IpcResponse<{ path: string; extension: string }> {
  if (relativePath.includes('..'))
    return fail('input_invalid', 'Invalid path: directory traversal not allowed');
  // 'a/Icon.PNG' gives '.png'. Without a dot, lastIndexOf returns -1 and slice keeps the last
  // character, so 'icon' gives 'n', which is not in the list and is refused.
  const extension = relativePath.slice(relativePath.lastIndexOf('.')).toLowerCase();
  if (!allowed.includes(extension)) {
    return fail('input_invalid', `Invalid file type: ${extension}. Allowed: ${allowed.join(', ')}`);
  }
  const path = join(root, relativePath);
  // Joining with the separator makes the prefix end in one. Otherwise a root '/w/one' would also
  // match '/w/one-two/a.png'.
  if (!path.startsWith(join(root, sep)))
    return fail('input_invalid', 'Invalid path: outside workspace directory');
  return ok({ path, extension });
}

/** A large image as a small PNG. Small images, and bytes that are no image, stay as they are. */
async function shrinkImage(bytes: Buffer): Promise<Buffer> {
  // Loaded on demand, so sharp is needed only once a bitmap is written.
  const { default: sharp } = await import('sharp');
  const image = sharp(bytes);
  // Bytes that sharp cannot read count as 0 × 0 and so pass the size check below unchanged.
  const { width, height } = await image.metadata().catch(() => ({ width: 0, height: 0 }));
  if (Math.max(width, height) <= MAX_IMAGE_SIDE) return bytes;
  // The orientation is applied to the pixels first, because the output does not carry the tag
  // along. 'inside' keeps the proportions: 512 × 1024 becomes 128 × 256.
  return image.autoOrient().resize(MAX_IMAGE_SIDE, MAX_IMAGE_SIDE, { fit: 'inside' }).png().toBuffer();
}

/** An icon of another type beside the new one could win the lookup. */
function removeOtherIcons(iconPath: string): void {
  // Writing an image with any other name, such as 'logo.png', removes nothing.
  const isIcon = (name: string) => name.startsWith('icon.');
  if (!isIcon(basename(iconPath))) return;
  for (const name of readdirSync(dirname(iconPath)).filter(isIcon)) {
    // Compared without case, because on some disks "icon.PNG" is the file just written.
    if (name.toLowerCase() === basename(iconPath).toLowerCase()) continue;
    try {
      unlinkSync(join(dirname(iconPath), name));
    } catch {
      // The new icon is stored; a leftover is no reason to report a failure.
    }
  }
}

export function createWorkspaceRpcs(): Handlers<WorkspaceRpc> {
  return {
    'workspace.checkSlug': async (params) => {
      const path = getWorkspacePath(slugParams.parse(params).slug);
      return ok({ exists: existsSync(path), path });
    },

    'workspace.readImage': async (params) => {
      const { workspaceId, relativePath } = readParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      // An unknown workspace and an absent file both give null as a success, so a caller can treat
      // them as "no image". Writing to an unknown workspace is a failure instead.
      if (!workspace) return ok(null);
      const image = resolveImage(workspace.rootPath, relativePath, READABLE_EXTENSIONS);
      if (!image.ok) return image;

      const { path, extension } = image.data;
      if (!existsSync(path)) return ok(null);
      // SVG goes out as its source text, other types as a data URL; callers have to tell the two
      // apart.
      if (extension === '.svg') return ok(readFileSync(path, 'utf8'));
      return ok(`data:${MEDIA_TYPES[extension]};base64,${readFileSync(path, 'base64')}`);
    },

    'workspace.writeImage': async (params) => {
      const { workspaceId, relativePath, base64, mimeType } = writeParams.parse(params);
      const workspace = getWorkspaceByNameOrId(workspaceId);
      if (!workspace) return fail('resource_not_found', 'Workspace not found');
      const image = resolveImage(workspace.rootPath, relativePath, WRITABLE_EXTENSIONS);
      if (!image.ok) return image;

      const { path, extension } = image.data;
      const bytes = Buffer.from(base64, 'base64');
      // Either sign is enough. An SVG must skip shrinkImage, which could turn it into a PNG
      // bitmap.
      const isSvg = mimeType === 'image/svg+xml' || extension === '.svg';
      atomicWriteFileSync(path, isSvg ? bytes : await shrinkImage(bytes));
      // Comes after the write, so if storing throws, the previous icons are still there.
      removeOtherIcons(path);
      return ok();
    },
  };
}
