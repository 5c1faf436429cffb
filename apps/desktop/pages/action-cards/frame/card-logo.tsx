/*
 * Draws a logo through SourceLogo, handing it the given icon, small and muted, as the fallback.
 */
import type { LucideIcon } from 'lucide-react';
import { SourceLogo } from '../../ui/icons/source-logo';

export function CardLogo({
  logo,
  name,
  fallback: Icon,
}: {
  logo?: string;
  name: string;
  fallback: LucideIcon;
}) {
  return (
    <SourceLogo logo={logo} name={name} fallbackIcon={<Icon className="size-3 text-muted-foreground" />} />
  );
}
