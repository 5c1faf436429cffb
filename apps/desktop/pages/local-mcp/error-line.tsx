/*
 * Shows an error in an alert box that scrolls when the text is long, or nothing for a null or
 * empty message.
 */
import { CircleAlert } from 'lucide-react';
import { InfoBox } from '../ui/info-box';

export function ErrorLine({ message }: { message: string | null }) {
  if (!message) return null;
  return (
    <InfoBox role="alert" variant="error" icon={<CircleAlert />} className="shrink-0">
      <p className="wrap-anywhere max-h-32 select-text overflow-y-auto whitespace-pre-wrap">{message}</p>
    </InfoBox>
  );
}
