/*
 * Lists the facts a user should weigh before approving a change. The draft tells where a new
 * server comes from, and the preview tells what would be written and which risks were found.
 * Whether sourceOf finds a source splits the view: additions show their origin and a note on
 * approval, while removals and migrations show the config diff and the file it goes to.
 */
import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { ColorPill } from '../../ui/color-pill';
import { Fact, FactList, ListFact, Mono, OutputBox } from '../facts';
import type { LocalMcpChangeDraft } from './change-draft';
import { localMcpRiskFactText } from './risk-fact-text';

/**
 * Keyed by the scope of the preview's target.
 */
const AVAILABILITY = { workspace: 'This workspace', global: 'Every workspace on this device' };

/**
 * A server that answers by asking for sign-in has still shown that it speaks the protocol, so
 * auth_required shares the badge of verified.
 */
const CHECK_BADGES = {
  verified: 'Protocol verified',
  auth_required: 'Protocol verified',
  skipped: 'Manual review',
  failed: 'Check failed',
};

/**
 * The url and the setup requirements are optional because not every origin has them: a starter
 * gives no url, and a GitHub plan no requirements.
 */
interface Source {
  name: string;
  url?: string;
  badges: string[];
  setupRequirements?: string[];
}

/** Where a new server comes from. */
function sourceOf(draft: LocalMcpChangeDraft): Source | undefined {
  switch (draft.kind) {
    case 'starter': {
      const { displayName, setupRequirements } = draft.starter;
      return { name: displayName, badges: ['Built-in starter'], setupRequirements };
    }
    case 'hosted': {
      const { label, url, transport, automatedCheck, setupRequirements } = draft.candidate;
      // The transport is shown in capitals, so "http" reads "HTTP".
      const badges = ['Hosted URL', transport.toUpperCase(), CHECK_BADGES[automatedCheck]];
      return { name: label, url, badges, setupRequirements };
    }
    case 'github': {
      const { displayName, repo } = draft.review.plan;
      // Twelve characters keep the commit short enough for a pill; the full hash stays in the
      // plan.
      const badges = ['Trusted GitHub repo', repo.fullName, repo.commitSha.slice(0, 12)];
      return { name: displayName, url: repo.url, badges };
    }
    // Removals and migrations concern a server that is already listed. Having no source is what
    // switches ReviewFacts to the diff.
    default:
      return undefined;
  }
}

interface ReviewFactsProps {
  draft: LocalMcpChangeDraft;
  preview: LocalMcpPatchPreview;
  /** The facts of an install plan. */
  children?: ReactNode;
}

export function ReviewFacts({ draft, preview, children }: ReviewFactsProps) {
  // Without a source there is no display name either, so the connection is then shown by its
  // config key.
  const source = sourceOf(draft);
  const { key, target, diff, hasVisibleChanges, riskFacts, credentialReviewWarnings } = preview;
  return (
    <FactList>
      <Fact label="Connection">
        <span className="font-medium">{source?.name ?? key}</span>
        {source?.url && <Mono>{source.url}</Mono>}
      </Fact>
      <Fact label="Available in">{AVAILABILITY[target.scope]}</Fact>
      {source ? (
        <Fact label="Source">
          <div className="flex flex-wrap gap-1.5">
            {source.badges.map((badge) => (
              <ColorPill key={badge}>{badge}</ColorPill>
            ))}
          </div>
        </Fact>
      ) : (
        <Fact label="Config change">
          <OutputBox className={cn(!hasVisibleChanges && 'text-muted-foreground')}>{diff}</OutputBox>
        </Fact>
      )}
      {children}
      <ListFact label="Setup" lines={source?.setupRequirements} />
      <ListFact label="Safety" lines={riskFacts.map(localMcpRiskFactText)} />
      {source && (
        <Fact label="Approval">
          Tools from this connection run without asking. To keep it to reading, disable its edit tools once it
          is added.
        </Fact>
      )}
      {!source && hasVisibleChanges && (
        <Fact label="Write target">
          <Mono>{target.path}</Mono>
        </Fact>
      )}
      <ListFact label="Credential review" lines={credentialReviewWarnings?.map(({ message }) => message)} />
    </FactList>
  );
}
