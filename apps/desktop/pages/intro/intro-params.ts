const MAX_MOCK_WINDOW = { width: 1400, height: 900 };

export interface Size {
  width: number;
  height: number;
}

export interface IntroParams {
  /** The heights of the menu bar and of the dock or task bar. */
  topInset: number;
  bottomInset: number;
  platform: string;
  /** The film plays in an ordinary window, with no desktop behind it. */
  opaque: boolean;
}

export function readIntroParams(search: string): IntroParams {
  const query = new URLSearchParams(search);
  const pixels = (name: string) => Number.parseInt(query.get(name) ?? '', 10) || 0;
  return {
    topInset: pixels('topInset'),
    bottomInset: pixels('bottomInset'),
    platform: query.get('platform') || 'darwin',
    opaque: query.has('opaque'),
  };
}

export function mockWindowSize(viewport: Size, { topInset, bottomInset }: IntroParams): Size {
  return {
    width: Math.min(MAX_MOCK_WINDOW.width, viewport.width),
    height: Math.min(MAX_MOCK_WINDOW.height, viewport.height - topInset - bottomInset),
  };
}
