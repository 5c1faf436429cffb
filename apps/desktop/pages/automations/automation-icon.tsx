/*
 * Draws an automation's named icon with a clock as the fallback, hidden from screen readers.
 */
import { Clock } from 'lucide-react';
import { NamedIcon } from '../ui/icons/named-icon';

export function AutomationIcon({ icon, className }: { icon: string | undefined; className?: string }) {
  return <NamedIcon name={icon} fallback={Clock} className={className} aria-hidden />;
}
