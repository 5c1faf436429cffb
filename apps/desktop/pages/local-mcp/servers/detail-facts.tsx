/*
 * Renders the facts in a server's detail that come from its last check and its config: the
 * diagnostic, the credential slots and the tools. The credential and tool sections return null
 * when there is nothing to list, so no bare heading appears. The only action here is to store or
 * replace a credential, which is passed on to the row's actions.
 */
import type {
  LocalMcpCredentialSlot,
  LocalMcpStatusDiagnostic,
  LocalMcpToolSnapshot,
} from '@ostral/core/local-mcp/server-records';
import { Button } from '../../ui/button';
import { ColorPill, type PillColor } from '../../ui/color-pill';
import { Fact, Mono, OutputBox, ScrollingList } from '../facts';
import type { ServerRowProps } from './server-actions';

/**
 * Has the props of a ColorPill, so a badge can be spread straight into one; children is its text.
 */
type Badge = { children: string; color: PillColor };

const SLOT_BADGES: Record<LocalMcpCredentialSlot['state'], Badge> = {
  credential_ref: { children: 'Stored', color: 'success' },
  placeholder: { children: 'Placeholder', color: 'warning' },
  legacy_plaintext: { children: 'Plaintext', color: 'destructive' },
};

/**
 * The classification may be absent on a tool, hence NonNullable; LocalMcpToolRow fills the gap
 * with "unknown".
 */
const TOOL_BADGES: Record<NonNullable<LocalMcpToolSnapshot['classification']>, Badge> = {
  read: { children: 'Read', color: 'success' },
  edit: { children: 'Edit', color: 'warning' },
  unknown: { children: 'Unknown', color: 'default' },
};

/**
 * Everything but the message is optional. The list of warnings hides itself when empty, and each
 * warning doubles as its key, so they should differ from one another.
 */
export function DiagnosticFacts({ message, detail, errorClass, authUrl }: LocalMcpStatusDiagnostic) {
  return (
    <>
      <Fact label="Diagnostics">
        {message}
        {detail && <OutputBox>{detail}</OutputBox>}
        {errorClass && <Mono>{errorClass}</Mono>}
      </Fact>
      {authUrl && (
        <Fact label="Auth destination">
          <Mono>{authUrl.url}</Mono>
          <ul className="list-disc pl-4 text-info-text text-xs empty:hidden">
            {authUrl.warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        </Fact>
      )}
    </>
  );
}

export function CredentialsFact({ row: { server, hasRealResult }, actions }: ServerRowProps) {
  // Covers both a missing list and an empty one.
  if (!server.credentialSlots?.length) return null;
  // The button needs a real check result, so it is absent while the server is unchecked or being
  // checked. A placeholder then offers "Store" and a stored credential "Replace", while a
  // plaintext slot shows only its badge. The slot's location is what identifies it to
  // captureCredential.
  return (
    <Fact label="Credentials">
      {server.credentialSlots.map(({ location, state }) => (
        <div key={location} className="flex items-center gap-2">
          <Mono className="text-foreground">{location}</Mono>
          <ColorPill {...SLOT_BADGES[state]} />
          {hasRealResult && state !== 'legacy_plaintext' && (
            <Button
              variant="link"
              size="xs"
              className="h-5"
              onClick={() => actions.captureCredential({ server, slot: location })}
            >
              {state === 'placeholder' ? 'Store' : 'Replace'}
            </Button>
          )}
        </div>
      ))}
    </Fact>
  );
}

/**
 * A tool that was never classified is shown as unknown and not as harmless.
 */
function LocalMcpToolRow({
  name,
  description,
  classification = 'unknown',
  classificationEvidence,
}: LocalMcpToolSnapshot) {
  return (
    <li className="px-3 py-2 text-xs">
      <div className="flex items-center justify-between gap-2">
        <Mono className="text-foreground">{name}</Mono>
        <ColorPill {...TOOL_BADGES[classification]} />
      </div>
      {description && <p>{description}</p>}
      {classificationEvidence && <p className="text-muted-foreground">{classificationEvidence}</p>}
    </li>
  );
}

/**
 * Takes undefined for a server whose tools have not been listed, and treats it like an empty list.
 */
export function ToolsFact({ tools = [] }: { tools?: LocalMcpToolSnapshot[] }) {
  if (tools.length === 0) return null;
  return (
    <Fact label="Tools">
      <ScrollingList className="max-h-60 divide-y rounded-lg border">
        {tools.map((tool) => (
          <LocalMcpToolRow key={tool.name} {...tool} />
        ))}
      </ScrollingList>
    </Fact>
  );
}
