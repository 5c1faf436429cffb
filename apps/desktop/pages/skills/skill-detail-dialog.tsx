/*
 * Shows one skill in a dialog: its name and description, where it is stored, and its instructions
 * as Markdown. From here the user can run the skill as a workflow or reveal its file in the
 * system's file manager. Paths and fallback texts come from the skill-file helpers, so the dialog
 * itself only arranges them.
 */
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { FolderOpen, Play } from 'lucide-react';
import { usePlatformActionsContext } from '../platform/platform-actions';
import { tryWorkflow } from '../stores/session/try-workflow';
import { useAsyncAction } from '../telemetry/use-async-action';
import { Button } from '../ui/button';
import { Dialog, DialogDescription, DialogHeader, DialogPanel, DialogTitle } from '../ui/dialog';
import { SettingsRow } from '../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../ui/settings/settings-section';
import { Spinner } from '../ui/spinner';
import { InfoMarkdownSection } from '../viewers/info-markdown-section';
import { shortSkillLocation, skillDescription, skillFilePath } from './skill-file';

/**
 * Open for as long as it is mounted: the parent shows it by rendering it and has to remove it when
 * onClose is called.
 */
export function SkillDetailDialog({ skill, onClose }: { skill: LoadedSkill; onClose: () => void }) {
  // While the run is starting, pending disables the button and swaps its icon and label. Starting
  // a run does not call onClose, so closing the dialog is left to others.
  const { trigger: run, pending } = useAsyncAction(() => tryWorkflow(skill));
  const { onRevealInFinder } = usePlatformActionsContext();
  // Used by both the button and the location link. It passes the path of SKILL.md, not of the
  // folder: "/a/skills/x" becomes "/a/skills/x/SKILL.md". The handler is optional, and without it
  // a click does nothing.
  const reveal = () => onRevealInFinder?.(skillFilePath(skill));

  // The location is shortened for display, so "/a/skills/x" reads "skills/x", while a click still
  // uses the full path. Instructions made of whitespace alone are replaced by a placeholder. The
  // header stays in place and the part below it scrolls.
  return (
    <Dialog open priority={20} onOpenChange={onClose}>
      <DialogPanel className="max-h-[85vh] max-w-225 gap-0 overflow-hidden p-0">
        <div className="flex flex-wrap items-start gap-2 border-b py-3.5 pr-12 pl-6">
          <DialogHeader className="min-w-48 flex-1 pt-1 text-left">
            <DialogTitle>{skill.metadata.name}</DialogTitle>
            <DialogDescription>{skillDescription(skill)}</DialogDescription>
          </DialogHeader>
          <div className="flex gap-2">
            <Button size="sm" disabled={pending} onClick={() => run()}>
              {pending ? <Spinner /> : <Play className="size-3 fill-current" />}
              {pending ? 'Starting…' : 'Run'}
            </Button>
            <Button variant="outline" size="sm" onClick={reveal}>
              <FolderOpen className="size-3.5" />
              Open in Folder
            </Button>
          </div>
        </div>
        <div className="flex flex-col gap-6 overflow-y-auto p-5">
          <SettingsSection title="Metadata">
            <SettingsCard>
              <SettingsRow label="Slug" className="py-2.5">
                <code className="select-text font-mono text-xs">{skill.slug}</code>
              </SettingsRow>
              <SettingsRow label="Location" className="py-2.5">
                <button
                  type="button"
                  className="focus-ring max-w-xl truncate rounded-sm font-mono text-xs hover:underline"
                  onClick={reveal}
                >
                  {shortSkillLocation(skill)}
                </button>
              </SettingsRow>
            </SettingsCard>
          </SettingsSection>
          <SettingsSection title="Instructions">
            <SettingsCard>
              <InfoMarkdownSection
                title={skill.metadata.name}
                maxHeight={420}
                content={skill.content.trim() || '*No instructions provided.*'}
              />
            </SettingsCard>
          </SettingsSection>
        </div>
      </DialogPanel>
    </Dialog>
  );
}
