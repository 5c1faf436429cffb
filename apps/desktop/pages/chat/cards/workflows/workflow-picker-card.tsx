/*
 * Draws one offered workflow as a list item and reports the user's choice through `onPick`. A card
 * with a proposal gets two buttons, to create the workflow and run it once or to make it
 * recurring; another card gets one button that picks it as it is. It holds no state and sends
 * nothing itself.
 */
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import { Button } from '../../../ui/button';
import { IntegrationSlugIcon } from '../integration-slug-icon';
import type { WorkflowPickAction } from './workflow-pick-message';

interface WorkflowPickerCardProps {
  card: WorkflowCard;
  onPick: (action: WorkflowPickAction) => void;
}

export function WorkflowPickerCard({
  card: { icon, title, description, proposal, requiredApps },
  onPick,
}: WorkflowPickerCardProps) {
  // The set drops repeats, which would give two icons the same key: `mail, mail, calendar` leaves
  // two. Missing apps give an empty list, and so no strip below the card.
  const apps = proposal ? [] : [...new Set(requiredApps)];
  // Returns a handler with the action bound, so the click event never arrives as the action.
  const pick = (action: WorkflowPickAction) => () => onPick(action);
  // The item takes two rows of the parent's grid, one for the body and one for the apps, so
  // neighbours line up even when one has no apps.
  return (
    <li className="row-span-2 mb-2 grid min-w-0 grid-cols-1 grid-rows-subgrid only:max-w-72">
      <div className="relative flex flex-col gap-1.5 rounded-xl bg-card p-3.5 shadow-minimal">
        <span
          aria-hidden
          className="mb-1 grid size-9 place-items-center overflow-hidden rounded-lg bg-muted text-lg"
        >
          {icon || title?.charAt(0)}
        </span>
        <h3 className="font-medium text-base">{title}</h3>
        <p className="line-clamp-3 text-muted-foreground text-sm">{description}</p>
        <div className="mt-auto flex flex-wrap gap-1.5 pt-2 *:flex-1 *:px-2">
          {proposal ? (
            <>
              <Button size="sm" onClick={pick('create_workflow')}>
                Run now
              </Button>
              <Button size="sm" variant="outline" onClick={pick('create_automation')}>
                Make recurring
              </Button>
            </>
          ) : (
            <Button size="sm" variant="outline" onClick={pick('select')}>
              Choose this workflow
            </Button>
          )}
        </div>
      </div>
      {apps.length > 0 && (
        <div className="-mt-3 flex items-center gap-1 rounded-b-xl bg-foreground/4 px-3.5 pt-4.5 pb-1.5">
          <span className="flex-1 text-muted-foreground text-xs">Uses apps</span>
          {apps.map((slug) => (
            <span key={slug} className="grid size-6 place-items-center rounded-md bg-card shadow-minimal">
              <IntegrationSlugIcon slug={slug} />
            </span>
          ))}
        </div>
      )}
    </li>
  );
}
