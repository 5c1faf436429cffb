/*
 * Shows one placeholder text and, if there are more, fades to the next at a fixed interval.
 */
import { useEffect, useState } from 'react';
import { cn } from '../../ui/cn';

/**
 * As long as the CSS transition below, so the text changes when it can no longer be seen.
 */
const FADE_MS = 300;

interface RotatingPlaceholderProps {
  placeholders: readonly string[];
  intervalMs?: number;
  className?: string;
}

export function RotatingPlaceholder({
  placeholders,
  intervalMs = 5000,
  className,
}: RotatingPlaceholderProps) {
  // Only grows; the remainder picks the text, so step 3 of two texts shows the second.
  const [step, setStep] = useState(0);
  const [isFaded, setFaded] = useState(false);
  const rotates = placeholders.length > 1;

  useEffect(() => {
    if (!rotates) return;
    let fade: ReturnType<typeof setTimeout> | undefined;
    const interval = setInterval(() => {
      setFaded(true);
      fade = setTimeout(() => {
        setStep((current) => current + 1);
        setFaded(false);
      }, FADE_MS);
    }, intervalMs);
    return () => {
      clearInterval(interval);
      clearTimeout(fade);
      // The timer that would end a fade is gone by now, and the text would stay invisible.
      setFaded(false);
    };
  }, [rotates, intervalMs]);

  return (
    <div aria-hidden className={cn('transition-opacity duration-300', isFaded && 'opacity-0', className)}>
      {placeholders[step % placeholders.length]}
    </div>
  );
}
