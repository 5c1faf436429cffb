/*
 * Draws a message with one button per label and answers the host with the index of the button
 * clicked. The default button is highlighted and takes the focus, so Enter presses it.
 */
import type { MessageBoxContent } from '@ostral/contract/host-dialog';
import { CircleAlert, CircleQuestionMark, Info, TriangleAlert } from 'lucide-react';
import { answer } from './call-host';

/**
 * Keyed by the message type, so a type added to the contract needs an icon here.
 */
const ICONS = { info: Info, question: CircleQuestionMark, warning: TriangleAlert, error: CircleAlert };

/**
 * For the labels Save and Discard without a `defaultId`, Save is focused and Discard answers 1.
 * Labels double as React keys and must differ from each other.
 */
export function MessageBox({ type, title, message, detail, buttons, defaultId = 0 }: MessageBoxContent) {
  const Icon = ICONS[type];
  return (
    <main role="alertdialog" aria-labelledby="message" aria-describedby="detail">
      <title>{title ?? 'Ostral'}</title>
      <div className="message">
        <Icon aria-hidden size={28} />
        <div>
          <h1 id="message">{message}</h1>
          <p id="detail">{detail}</p>
        </div>
      </div>
      <div className="row actions">
        {buttons.map((label, index) => (
          <button
            key={label}
            type="button"
            className={index === defaultId ? 'primary' : undefined}
            ref={index === defaultId ? (button) => button?.focus() : undefined}
            onClick={() => answer(index)}
          >
            {label}
          </button>
        ))}
      </div>
    </main>
  );
}
