/*
 * Shows a proposed phone call for approval, with its number, task and optional context. The fields
 * are read-only, so the stored params go to the frame unchanged as the draft.
 */
import { textOf } from '@ostral/core/json/loose-values';
import { Phone } from 'lucide-react';
import { ActionCardFrame } from './frame/action-card-frame';
import type { ActionCardRenderProps } from './render-props';

/**
 * An empty value reads "Missing", which tells the user why the approve button is disabled.
 */
function PhoneCallDetail({ label, value }: { label: string; value: string }) {
  return (
    <div>
      <dt className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">{label}</dt>
      <dd dir="auto" className="wrap-break-word mt-0.5 whitespace-pre-wrap">
        {value || 'Missing'}
      </dd>
    </div>
  );
}

export function PhoneCallActionCard(props: ActionCardRenderProps) {
  const { params, presentation } = props.card;
  // Trimming makes a blank value count as absent: a number of three spaces shows as "Missing" and
  // disables approval. An absent context only drops its row. The trimmed texts serve display and
  // these checks, not the draft.
  const phoneNumber = textOf(params.phoneNumber).trim();
  const task = textOf(params.task).trim();
  const context = textOf(params.context).trim();
  return (
    <ActionCardFrame
      host={props}
      icon={
        <span className="flex size-5 shrink-0 items-center justify-center rounded-full bg-success/15 text-success-text">
          <Phone className="size-3" />
        </span>
      }
      title={presentation.title}
      primaryLabel="Approve Call"
      primaryInFlightLabel="Calling"
      primaryCompleteLabel="Started"
      primaryDisabled={!phoneNumber || !task}
      draft={params}
    >
      <dl className="space-y-3">
        <PhoneCallDetail label="Number" value={phoneNumber} />
        <PhoneCallDetail label="Task" value={task} />
        {context && <PhoneCallDetail label="Context" value={context} />}
      </dl>
    </ActionCardFrame>
  );
}
