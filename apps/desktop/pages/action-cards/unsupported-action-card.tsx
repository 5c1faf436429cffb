/*
 * Stands in for an action the app has no form for: it names the kind, prints the raw params as
 * indented JSON and keeps the primary button disabled. The params are never interpreted here, so
 * the card needs to know nothing about their shape.
 */
import { Zap } from 'lucide-react';
import { InfoBox } from '../ui/info-box';
import { ActionCardFrame } from './frame/action-card-frame';
import { CardLogo } from './frame/card-logo';
import type { ActionCardRenderProps } from './render-props';

export function UnsupportedActionCard(props: ActionCardRenderProps) {
  const { kind, params } = props.card;
  return (
    <ActionCardFrame
      host={props}
      icon={<CardLogo name={kind} fallback={Zap} />}
      title={`Action: ${kind}`}
      primaryLabel="Send"
      primaryDisabled
      draft={params}
    >
      <InfoBox variant="warning">
        This action isn't supported in your current app version. Update Ostral to execute it.
      </InfoBox>
      <pre className="wrap-anywhere mt-3 whitespace-pre-wrap rounded-lg bg-foreground/3 p-3 font-mono text-xs">
        {JSON.stringify(params, null, 2)}
      </pre>
    </ActionCardFrame>
  );
}
