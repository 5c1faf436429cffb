/*
 * Holds the list of previewable videos against the MIME table: an extension added to the list
 * alone fails here.
 */
import { PREVIEWABLE_VIDEO_EXTENSIONS } from '@ostral/core/files/file-extensions';
import { expect, test } from 'vitest';
import { inferPreviewMimeType } from './session-file-names';

test('every video that has a preview gets a type that the player takes', () => {
  for (const extension of PREVIEWABLE_VIDEO_EXTENSIONS)
    expect(inferPreviewMimeType(`clip.${extension}`)).toMatch(/^video\/(mp4|webm)$/);
});
