export const THUMBNAIL_PATH_PREFIX = '/thumbnail/';

/** An image source for the small preview of a session's attachment. It works under every host. */
export function thumbnailUrl(absolutePath: string): string {
  return THUMBNAIL_PATH_PREFIX + encodeURIComponent(absolutePath);
}
