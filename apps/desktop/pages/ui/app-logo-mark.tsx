import type { ComponentProps } from 'react';

/** A ring around a four-pointed star. The caller sets the size. */
export function AppLogoMark(props: ComponentProps<'svg'>) {
  return (
    <svg viewBox="0 0 1024 1024" aria-hidden="true" fill="currentColor" {...props}>
      <path
        fillRule="evenodd"
        d="M512 64a448 448 0 1 0 0 896 448 448 0 0 0 0-896Zm0 112a336 336 0 1 1 0 672 336 336 0 0 1 0-672Zm0 88c22 154 94 226 248 248-154 22-226 94-248 248-22-154-94-226-248-248 154-22 226-94 248-248Z"
      />
    </svg>
  );
}
