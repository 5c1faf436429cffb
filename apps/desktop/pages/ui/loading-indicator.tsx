/*
 * Shows a spinner or a still dot, with an optional label and running time. An effect keeps the
 * start in a ref and lets a one-second interval store the time since then, which the render
 * formats; with `showElapsed` false no timer runs.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { cn } from './cn';
import { Spinner } from './spinner';

/**
 * From an hour on the seconds are dropped: 3,725,000 ms are 3725 s or 62 minutes, which gives "1h
 * 2m".
 */
export function formatElapsed(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  return minutes < 60 ? `${minutes}m ${seconds % 60}s` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

interface LoadingIndicatorProps {
  label?: ReactNode;
  animated?: boolean;
  /** True counts from when counting first began; a number is the start time in epoch milliseconds. */
  showElapsed?: boolean | number;
  className?: string;
  spinnerClassName?: string;
}

export function LoadingIndicator({
  label,
  animated = true,
  showElapsed = false,
  className,
  spinnerClassName,
}: LoadingIndicatorProps) {
  const startRef = useRef<number>(undefined);
  const [elapsed, setElapsed] = useState(0);

  useEffect(() => {
    if (showElapsed === false) return;
    // The ref outlives a spell of false, so a later true goes on from the same start.
    const start = showElapsed === true ? (startRef.current ?? Date.now()) : showElapsed;
    startRef.current = start;
    const timer = setInterval(() => setElapsed(Date.now() - start), 1000);
    return () => clearInterval(timer);
  }, [showElapsed]);

  return (
    <span className={cn('inline-flex items-center gap-2', className)}>
      {animated ? (
        <Spinner className={spinnerClassName} />
      ) : (
        <span className="inline-flex size-[1em] items-center justify-center">●</span>
      )}
      {label && <span className="text-muted-foreground">{label}</span>}
      {showElapsed !== false && elapsed >= 1000 && (
        <span className="text-muted-foreground/80 tabular-nums">({formatElapsed(elapsed)})</span>
      )}
    </span>
  );
}
