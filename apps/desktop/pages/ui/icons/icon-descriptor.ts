/** An icon value resolved into something drawable. */
export type IconDescriptor =
  | { kind: 'emoji'; value: string; colorable: false }
  /** `value` is an image URL. `rawSvg` is sanitised markup, present when the icon can take the text colour. */
  | { kind: 'file'; value: string; colorable: boolean; rawSvg?: string }
  | { kind: 'fallback'; colorable: false };

export const FALLBACK_ICON: IconDescriptor = { kind: 'fallback', colorable: false };
