/*
 * Asks the user to solve a small addition before a destructive callback may run. The sum is drawn
 * once into state, the typed text is parsed anew on each render, and the comparison of the two
 * governs both the submit button and the form handler. `onConfirm` runs through `useAsyncAction`,
 * whose `pending` keeps the button disabled while the reset is under way. Cancel and closing the
 * dialog both end in `onCancel`.
 */
import { TriangleAlert } from 'lucide-react';
import { type SyntheticEvent, useId, useState } from 'react';
import { useAsyncAction } from '../telemetry/use-async-action';
import { Button } from '../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../ui/dialog';
import { InfoBox } from '../ui/info-box';
import { Label } from '../ui/label';
import { TextInput } from '../ui/text-input';

function makeResetChallenge() {
  // `Math.random()` stays below 1, so the floor gives 0 to 49 and each operand lies between 10 and
  // 59: a draw of 0.5 gives 10 + 25 = 35.
  const draw = () => 10 + Math.floor(Math.random() * 50);
  const [a, b] = [draw(), draw()];
  return { a, b, sum: a + b };
}

/** Mounted for each opening, which draws a new sum: a slip of the hand must not delete everything. */
export function ResetAppDialog({
  onConfirm,
  onCancel,
}: {
  onConfirm: () => Promise<void>;
  onCancel: () => void;
}) {
  // The function itself is passed, not its result, so React calls it for the initial state alone.
  // Called inline, it would draw new numbers on every keystroke.
  const [{ a, b, sum }] = useState(makeResetChallenge);
  const [answer, setAnswer] = useState('');
  const { trigger, pending } = useAsyncAction(onConfirm);
  const fieldId = useId();
  // An empty field parses to NaN, which equals nothing, so the button starts out disabled. With 12
  // + 35, "4" is still wrong and "47" enables it.
  const isCorrect = Number.parseInt(answer, 10) === sum;

  function submit(event: SyntheticEvent): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (isCorrect) void trigger();
  }

  return (
    <Dialog open onOpenChange={onCancel}>
      <DialogPanel className="max-w-md">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2 text-destructive-text">
            <TriangleAlert className="size-4" />
            Reset App
          </DialogTitle>
          <DialogDescription>
            This will <strong>permanently delete</strong>:
          </DialogDescription>
        </DialogHeader>
        <ul className="list-disc space-y-1 pl-5 text-muted-foreground">
          <li>All chats, with the documents and pictures that were made in them</li>
          <li>All earlier versions of your own files that were kept</li>
          <li>All workflows, automations, tasks, unsent drafts and team memories</li>
          <li>All workspaces, with their saved lists, the agent’s notes and their settings</li>
          <li>All credentials and API keys</li>
          <li>All preferences and session data</li>
        </ul>
        <InfoBox variant="warning">
          <strong>Back up any important data first!</strong> This action cannot be undone.
        </InfoBox>
        <p className="text-muted-foreground">
          Ostral will close, and start afresh the next time you open it. It keeps your personal memories:
          delete them under Memory first if they are to go too.
        </p>
        <form noValidate onSubmit={submit} className="flex flex-col gap-2">
          <Label htmlFor={fieldId}>
            To confirm, solve: {a} + {b} =
          </Label>
          <TextInput
            id={fieldId}
            inputMode="numeric"
            pattern="[0-9]*"
            autoComplete="off"
            placeholder="Enter answer"
            value={answer}
            onChange={(event) => setAnswer(event.target.value)}
          />
          <DialogFooter className="mt-3">
            <Button variant="outline" onClick={onCancel}>
              Cancel
            </Button>
            <Button type="submit" variant="destructive" disabled={!isCorrect || pending}>
              Reset App
            </Button>
          </DialogFooter>
        </form>
      </DialogPanel>
    </Dialog>
  );
}
