/*
 * Lets the user name the companion and choose its look, both stored in the global settings. Typed
 * names go through a local text and a delayed write, while the dice button and the pictures write
 * at once. The chosen look is read back from `spriteId`, so the highlight follows the settings and
 * not the click itself.
 */
import { Dices } from 'lucide-react';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { TextInput } from '../../ui/text-input';
import { WithTooltip } from '../../ui/tooltip';
import { CompanionPicture } from '../companion/companion-picture';
import { COMPANION_SPRITES } from '../companion/companion-sprites';
import { pickCompanionName } from '../companion-names';
import { fieldWriter, setGlobal, updateHeartbeatSettings } from '../write-settings';
import { PanelBlock } from './panel-block';
import { useLocalText } from './use-local-text';

/**
 * Made once for the module and not per render, so a pending name outlives the component and the
 * page's flush can still send it.
 */
const nameWriter = fieldWriter('spriteName');

/** There is one companion: a change here shows in every workspace. */
export function CompanionPicker({ spriteId, spriteName }: { spriteId: string; spriteName: string }) {
  const [name, setName] = useLocalText(spriteName);

  // Typing passes `afterPause`, so that not every key press becomes a write, and the dice passes
  // `now`. Both arrive as bare functions, so they must work without `this`. The local text is set
  // in either case, which keeps the field in step with what is being written.
  function rename(next: string, write: typeof nameWriter.now): void {
    setName(next);
    write(setGlobal({ spriteName: next }));
  }

  return (
    <PanelBlock title="Companion" text="Pick the companion, its name and its look. All workspaces share it.">
      <div className="flex items-center gap-1.5">
        <TextInput
          aria-label="Companion name"
          placeholder="Beans"
          className="w-56"
          value={name}
          onChange={(event) => rename(event.target.value, nameWriter.afterPause)}
          onBlur={() => !name.trim() && setName(null)}
        />
        <IconButton label="Give me a name" onClick={() => rename(pickCompanionName(name), nameWriter.now)}>
          <Dices />
        </IconButton>
      </div>
      <div className="flex flex-wrap gap-1.5 pt-1">
        {[...COMPANION_SPRITES].map(([id, { label }]) => (
          <WithTooltip key={id} content={label}>
            <button
              type="button"
              aria-label={label}
              aria-pressed={id === spriteId}
              className={cn(
                'flex size-14 cursor-pointer items-center justify-center rounded-lg transition-colors',
                id === spriteId ? 'bg-accent/10 ring-1 ring-accent' : 'bg-foreground/3 hover:bg-foreground/8',
              )}
              onClick={() => updateHeartbeatSettings(setGlobal({ spriteId: id }))}
            >
              <CompanionPicture spriteId={id} className="h-9 w-10.5" />
            </button>
          </WithTooltip>
        ))}
      </div>
    </PanelBlock>
  );
}
