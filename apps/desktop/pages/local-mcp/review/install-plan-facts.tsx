/*
 * Renders the part of a review that only a GitHub install has: the commands in running order, the
 * launch command, the values the user must supply, and the plan's notices and warnings. It keeps
 * no state, so each keystroke goes up through onInputChange and comes back in inputs.
 */
import type { TrustedGithubInstallReview } from '@ostral/core/local-mcp/github-install';
import { Label } from '../../ui/label';
import { TextInput } from '../../ui/text-input';
import { Fact, ListFact, Mono } from '../facts';

interface InstallPlanFactsProps {
  review: TrustedGithubInstallReview;
  /**
   * Keyed by input id. The parent must hold a string for each required input, since the text
   * fields are controlled by these values.
   */
  inputs: Record<string, string>;
  /**
   * Locks the fields while the change is applied, so that what is shown stays what was submitted.
   */
  busy: boolean;
  /**
   * Reports one field at a time; the parent merges it into the others.
   */
  onInputChange: (id: string, value: string) => void;
}

/**
 * The parts are joined for reading only: ['1.', 'npm', 'ci'] shows as "1. npm ci".
 */
function PlanRow({ label, commandLine }: { label: string; commandLine: string[] }) {
  return (
    <li className="flex flex-col px-3 py-2">
      {label}
      <Mono>{commandLine.join(' ')}</Mono>
    </li>
  );
}

export function InstallPlanFacts({
  review: { plan, notices },
  inputs,
  busy,
  onInputChange,
}: InstallPlanFactsProps) {
  // The number is both the row's key and the first word of its command line, with index 0 giving
  // "1.". The launch row follows the steps without a number.
  const steps = plan.steps.map((step, index) => ({ ...step, number: `${index + 1}.` }));
  return (
    <>
      <Fact label="Install plan">
        <ol className="divide-y rounded-lg border">
          {steps.map(({ number, label, command, args }) => (
            <PlanRow key={number} label={label} commandLine={[number, command, ...args]} />
          ))}
          <PlanRow label="Launch" commandLine={[plan.launch.command, ...plan.launch.args]} />
        </ol>
      </Fact>
      {plan.requiredInputs.length > 0 && (
        <Fact label="Required inputs">
          {plan.requiredInputs.map(({ id, label, envName, kind, description }) => (
            <div key={id} className="flex flex-col gap-1.5 not-first:mt-2">
              <Label htmlFor={`trusted-github-${id}`}>
                {label} / <Mono>{envName}</Mono>
              </Label>
              <TextInput
                id={`trusted-github-${id}`}
                type={kind === 'secret' ? 'password' : 'text'}
                autoComplete="off"
                spellCheck={false}
                disabled={busy}
                value={inputs[id]}
                onChange={(event) => onInputChange(id, event.target.value)}
              />
              {description && <p className="text-muted-foreground text-xs">{description}</p>}
            </div>
          ))}
        </Fact>
      )}
      <ListFact label="Storage" lines={notices} />
      <ListFact label="Warnings" lines={plan.warnings} />
    </>
  );
}
