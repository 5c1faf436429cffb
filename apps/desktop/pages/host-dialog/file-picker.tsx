/*
 * Draws the host's file dialog with native form controls on top of the state and actions of
 * useFilePicker. Picking in the list, typing a name and confirming all go through that hook, which
 * decides whether a folder is entered or an answer is sent, while Cancel answers null directly.
 * One markup serves all modes, which differ in the confirm label, in how many rows may be selected
 * and in whether New Folder is shown.
 */
import type { FilePickerContent } from '@ostral/contract/host-dialog';
import { ArrowUp } from 'lucide-react';
import { answer } from './call-host';
import { useFilePicker } from './use-file-picker';

/**
 * Keyed by mode. The label gives way to "Replace" while the picker waits for a second confirmation
 * to overwrite a file.
 */
const CONFIRM_LABELS = { file: 'Open', files: 'Open', folder: 'Choose', save: 'Save' };
/** Any size above one makes a select a list; the style sheet decides its height. */
const LIST_ROWS = 10;

/**
 * React calls this ref with the element on mount and with null on unmount, hence the optional
 * calls. It must keep a stable identity: an inline function would be called again on every render
 * and would select the whole text after each keystroke.
 */
function focusAndSelect(input: HTMLInputElement | null): void {
  input?.select();
  input?.focus();
}

export function FilePicker(content: FilePickerContent) {
  const { mode, title, filters } = content;
  const picker = useFilePicker(content);
  // No parent means the up button is disabled, both before the first listing arrives and in a
  // folder for which the host names none.
  const parent = picker.listing?.parent;

  return (
    <main>
      <title>{title}</title>
      <div className="row">
        <button
          type="button"
          aria-label="Parent folder"
          disabled={!parent}
          onClick={() => parent && picker.open(parent)}
        >
          <ArrowUp aria-hidden size={14} />
        </button>
        <h1 className="grow">{picker.listing?.folder ?? content.folder}</h1>
        <label className="row">
          <input
            type="checkbox"
            checked={picker.showHidden}
            onChange={(event) => picker.setShowHidden(event.target.checked)}
          />
          Show hidden
        </label>
      </div>
      <select
        multiple
        size={LIST_ROWS}
        aria-label="Folder contents"
        value={picker.selected}
        onChange={(event) => {
          // The list is `multiple` in every mode, so single choice is enforced here. The options
          // come in list order: with a and c selected, `files` keeps both and the other modes keep
          // only c. An empty selection stays empty.
          const paths = [...event.target.selectedOptions].map((option) => option.value);
          picker.select(mode === 'files' ? paths : paths.slice(-1));
        }}
        onDoubleClick={picker.activate}
        onKeyDown={(event) => event.key === 'Enter' && picker.activate()}
      >
        {picker.listing && picker.entries.length === 0 && (
          <option disabled>Nothing to choose in this folder</option>
        )}
        {picker.entries.map((entry) => (
          <option key={entry.path} value={entry.path} className={entry.isFolder ? 'folder' : undefined}>
            {entry.isFolder ? `${entry.name}/` : entry.name}
          </option>
        ))}
      </select>
      <div className="row">
        <input
          ref={focusAndSelect}
          className="grow"
          aria-label="Name or path"
          placeholder="Name or path"
          value={picker.typed}
          onChange={(event) => picker.type(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && picker.submit()}
        />
        {filters.length > 0 && (
          <select
            aria-label="File type"
            value={picker.filterIndex}
            onChange={(event) => picker.setFilterIndex(event.target.selectedIndex)}
          >
            {filters.map((filter, index) => (
              <option key={filter.name} value={index}>
                {filter.name}
              </option>
            ))}
          </select>
        )}
      </div>
      <div className="row actions">
        <p role="alert" className="grow">
          {picker.error ?? (picker.replacing && `${picker.replacing} already exists.`)}
        </p>
        {(mode === 'folder' || mode === 'save') && (
          <button type="button" onClick={picker.createFolder}>
            New Folder
          </button>
        )}
        <button type="button" onClick={() => answer(null)}>
          Cancel
        </button>
        <button type="button" className="primary" onClick={picker.submit}>
          {picker.replacing ? 'Replace' : CONFIRM_LABELS[mode]}
        </button>
      </div>
    </main>
  );
}
