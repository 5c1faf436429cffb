import 'katex/dist/katex.min.css';
import katex from 'katex';
import { useLayoutEffect, useRef } from 'react';

export default function TypesetMath({ tex, display }: { tex: string; display: boolean }) {
  const ref = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    if (!ref.current) return;
    try {
      katex.render(tex, ref.current, { displayMode: display, strict: 'ignore', maxSize: 20 });
    } catch {
      // A formula that is wrong, or still being written, shows as its source.
      ref.current.textContent = tex;
    }
  }, [tex, display]);
  return <span ref={ref} className={display ? 'block' : undefined} />;
}
