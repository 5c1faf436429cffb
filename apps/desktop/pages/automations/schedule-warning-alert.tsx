/*
 * Renders a warning box with an emphasised title above a smaller, muted message, marked with the
 * alert role.
 */
import { Info } from 'lucide-react';
import { InfoBox } from '../ui/info-box';

export function ScheduleWarningAlert({ title, message }: { title: string; message: string }) {
  return (
    <InfoBox role="alert" variant="warning" icon={<Info />}>
      <p className="font-medium">{title}</p>
      <p className="mt-0.5 text-muted-foreground text-xs leading-normal">{message}</p>
    </InfoBox>
  );
}
