/*
 * Collects a name, and a description where a placeholder for one is given, and turns them into a
 * slug, a trimmed name and a nullable description. The popover is controlled by its parent and
 * hands all its remaining props to the form, which owns the typed text, the busy flag and the
 * error. Submitting awaits `onCreate`; a rejection comes back as text in the form, while closing
 * after a success is left to the parent.
 */
import { Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { Button } from '../ui/button';
import { Popover, PopoverPanel, PopoverTrigger } from '../ui/popover';
import { SettingsInput } from '../ui/settings/settings-fields';
import { useLatest } from '../ui/use-latest';
import { slugifyMemoryName } from './memory-items';

export interface NewMemory {
  slug: string;
  name: string;
  description: string | null;
}

interface CreateFormProps {
  nameId: string;
  namePlaceholder: string;
  /** Without one there is no description field. */
  descriptionPlaceholder?: string;
  /** Rejects with the reason to show. `typedOn` answers what has been typed here since. */
  onCreate: (memory: NewMemory, typedOn: () => string) => Promise<void>;
}

/** It stays until the new memory's text takes the focus, so that no key falls between the two. */
function CreateForm({ nameId, namePlaceholder, descriptionPlaceholder, onCreate }: CreateFormProps) {
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const [creating, setCreating] = useState(false);
  const [error, setError] = useState('');
  // The fields stay editable during creation, and the submit handler sees only the values of its
  // own render. This ref gives `typedOn` the current ones.
  const typed = useLatest({ name, description });

  async function create(event: FormEvent): Promise<void> {
    event.preventDefault();
    const slug = slugifyMemoryName(name);
    // The button accepts any name that is not blank, so "!!" gets here and yields an empty slug.
    if (!slug) return setError('Please enter a valid name.');
    setError('');
    setCreating(true);
    try {
      // Each slice drops the submitted length: with "Plans" sent and "Plans for" in the field now,
      // `typedOn` answers " for". Text added to the description follows.
      await onCreate(
        { slug, name: name.trim(), description: description.trim() || null },
        () => typed.current.name.slice(name.length) + typed.current.description.slice(description.length),
      );
    } catch (thrown) {
      setError(getUserErrorMessage(thrown) || 'Failed to create memory.');
      // Reset only on failure. After a success the button stays disabled, so the same memory
      // cannot be submitted twice while the form is still shown.
      setCreating(false);
    }
  }

  return (
    <form className="flex flex-col gap-3" onSubmit={(event) => void create(event)}>
      <SettingsInput
        className="py-0"
        id={nameId}
        label="Name"
        placeholder={namePlaceholder}
        value={name}
        onChange={setName}
      />
      {descriptionPlaceholder && (
        <SettingsInput
          className="py-0"
          id="create-memory-desc"
          label={
            <>
              Description <span className="font-normal text-muted-foreground">optional</span>
            </>
          }
          placeholder={descriptionPlaceholder}
          value={description}
          onChange={setDescription}
        />
      )}
      {error && (
        <p role="alert" className="text-destructive-text text-xs">
          {error}
        </p>
      )}
      <Button type="submit" size="sm" disabled={creating || !name.trim()}>
        {creating ? 'Creating...' : 'Create'}
      </Button>
    </form>
  );
}

export function CreateMemoryPopover({
  label,
  open,
  onOpenChange,
  ...form
}: CreateFormProps & { label: string; open: boolean; onOpenChange: (open: boolean) => void }) {
  return (
    <Popover open={open} onOpenChange={onOpenChange}>
      <PopoverTrigger asChild>
        <Button variant="ghost" size="sm" className="w-full justify-start text-muted-foreground">
          <Plus className="size-3.5" />
          {label}
        </Button>
      </PopoverTrigger>
      <PopoverPanel aria-label={label} side="top" align="start" className="w-80">
        <CreateForm {...form} />
      </PopoverPanel>
    </Popover>
  );
}
