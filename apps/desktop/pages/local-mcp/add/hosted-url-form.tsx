/*
 * Checks a typed server address over the bridge and offers a candidate that passed for review. A
 * submit clears the last outcome, sends the address with the chosen transport, and stores either
 * the candidate or an error text. The card works out from the candidate whether it can be added,
 * and shows its Review button on that basis. Nothing is written to a config here: the accepted
 * candidate goes to the parent through onReview.
 */
import type { McpHostedUrlCandidate } from '@ostral/core/local-mcp/candidates';
import { type FormEvent, useId, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { Button } from '../../ui/button';
import { ColorPill } from '../../ui/color-pill';
import { Label } from '../../ui/label';
import { SegmentedControl } from '../../ui/segmented-control';
import { Spinner } from '../../ui/spinner';
import { TextInput } from '../../ui/text-input';
import { ErrorLine } from '../error-line';
import { Mono } from '../facts';
import { TRANSPORT_LABELS } from '../transport';
import { usePending } from '../use-pending';

/**
 * The const assertion keeps the values as literals, and the transport state takes its type from
 * them. An option added here therefore widens what submit sends, and the request must accept it
 * too.
 */
const TRANSPORTS = [
  { value: 'auto', label: 'Automatic' },
  { value: 'http', label: 'HTTP' },
  { value: 'sse', label: 'SSE' },
] as const;

interface HostedUrlFormProps {
  workspaceId: string;
  /**
   * Blocks the check button and the Review button, while the address field stays editable.
   */
  disabled: boolean;
  onReview: (candidate: McpHostedUrlCandidate) => void;
}

/** Why a candidate cannot be added. A server that asks for sign-in has answered the protocol, and can be. */
function hostedUrlVerificationMessage({
  automatedCheck,
  evidence,
}: McpHostedUrlCandidate): string | undefined {
  if (automatedCheck === 'verified' || automatedCheck === 'auth_required') return undefined;
  // A skipped check reads "did not verify"; any other result that gets this far reads "could not
  // verify".
  const verb = automatedCheck === 'skipped' ? 'did not' : 'could not';
  const sentence = `Ostral ${verb} verify this as a hosted MCP endpoint, so it cannot add it from URL yet.`;
  // The last piece of evidence supplies the detail. With an empty list, at(-1) gives undefined,
  // the filter drops it, and the sentence stands alone with no trailing space.
  return [sentence, evidence.at(-1)?.message].filter(Boolean).join(' ');
}

function CandidateCard({
  candidate,
  disabled,
  onReview,
}: Omit<HostedUrlFormProps, 'workspaceId'> & { candidate: McpHostedUrlCandidate }) {
  // Undefined means the candidate can be added, so this one value decides the pill, the text below
  // the address and whether Review is rendered.
  const problem = hostedUrlVerificationMessage(candidate);
  return (
    <div role="status" className="flex items-center gap-4 rounded-xl border p-3">
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{candidate.label}</span>
          <ColorPill>{TRANSPORT_LABELS[candidate.transport]}</ColorPill>
          <ColorPill color={problem ? 'warning' : 'success'}>
            {problem ? 'Not verified' : 'Protocol verified'}
          </ColorPill>
        </div>
        <Mono>{candidate.url}</Mono>
        <p className="text-xs leading-normal">{problem ?? candidate.evidence.at(-1)?.message}</p>
      </div>
      {!problem && (
        <Button size="sm" disabled={disabled} onClick={() => onReview(candidate)}>
          Review
        </Button>
      )}
    </div>
  );
}

/**
 * The remaining props, disabled and onReview, are passed on to the card as they are; workspaceId
 * serves the request alone.
 */
export function HostedUrlForm({ workspaceId, ...props }: HostedUrlFormProps) {
  const fieldId = useId();
  const [url, setUrl] = useState('');
  const [transport, setTransport] = useState<(typeof TRANSPORTS)[number]['value']>('auto');
  // Each write replaces the whole object, so a candidate and an error are never held together. An
  // empty object means there is no verdict to show.
  const [outcome, setOutcome] = useState<{ candidate?: McpHostedUrlCandidate; error?: string }>({});
  const [checking, track] = usePending();

  function submit(event: FormEvent) {
    event.preventDefault();
    // Takes the previous card away before the new check begins, so its Review button is not left
    // standing for an address that is being checked again.
    setOutcome({});
    // Both results are handled inside then, so a failed request becomes an error text and not a
    // rejection passed to track. The address is sent as typed; trimming serves only the button's
    // test for an empty field.
    void track(
      rpc('localMcp.resolveHostedUrlCandidate', { workspaceId, url, transport }).then(
        (candidate) => setOutcome({ candidate }),
        (error: unknown) => setOutcome({ error: getUserErrorMessage(error) }),
      ),
    );
  }

  return (
    <>
      {/* A verdict is about what was checked, so any edit takes it away. */}
      <form className="flex flex-col gap-2" onSubmit={submit} onChange={() => setOutcome({})}>
        <Label htmlFor={fieldId}>MCP server URL</Label>
        <div className="flex gap-2">
          <TextInput
            id={fieldId}
            placeholder="https://mcp.example.com/mcp"
            autoComplete="off"
            spellCheck={false}
            readOnly={checking}
            value={url}
            onChange={(event) => setUrl(event.target.value)}
          />
          <Button type="submit" variant="outline" disabled={props.disabled || checking || !url.trim()}>
            {checking && <Spinner />}
            {checking ? 'Checking' : 'Check URL'}
          </Button>
        </div>
        <div className="flex items-center justify-between gap-4">
          <p className="text-muted-foreground text-xs">
            A public HTTPS address. A server on this device or network goes into mcp.json by hand.
          </p>
          <SegmentedControl
            aria-label="Transport"
            size="sm"
            value={transport}
            onValueChange={setTransport}
            options={TRANSPORTS}
          />
        </div>
      </form>
      {outcome.candidate && <CandidateCard candidate={outcome.candidate} {...props} />}
      <ErrorLine message={outcome.error ?? null} />
    </>
  );
}
