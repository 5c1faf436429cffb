/*
 * Shows the composer's model pill and the dropdown behind it. `deriveModelControlState` turns the
 * props and the list of connections into the connection and model that pill and menu both display.
 * Choices are not stored here: they go out through the callbacks in the props, and the settings
 * for effort, context and image model appear only where their callback is given. The local state
 * covers just whether the menu is open and which of its two forms it has, the full one or the
 * context choice alone.
 */
import {
  formatContextWindowBeforeCompaction,
  getContextWindowsBeforeCompactionForModel,
} from '@ostral/core/models/context-windows';
import { effortLabel, IN_CHAT_EFFORT_OPTIONS } from '@ostral/core/models/effort';
import type { SessionDebugDiagnostics } from '@ostral/core/sessions/session-runtime-projection';
import { TriangleAlert } from 'lucide-react';
import { memo, type ReactNode, useState } from 'react';
import { useIsOffered, useLlmConnections } from '../../stores/data/data-hooks';
import {
  DropdownLabel,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownSub,
  DropdownSubPanel,
  DropdownSubTrigger,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import type { FreeformInputProps, ModelChoiceProps } from '../composer-props';
import { ComposerPill } from '../toolbar/composer-pill';
import { describeCompactionState, formatElapsedAgo } from '../toolbar/context-usage';
import { ChoiceList } from './choice-list';
import { useShowsConnectionIcons } from './connection-icons-setting';
import { ConnectionModelMenu } from './connection-model-menu';
import { LlmConnectionIcon } from './llm-connection-icon';
import { deriveModelControlState, describeAuto, IMAGE_MODEL_OPTIONS } from './model-options';

/**
 * Built once when the module loads, since neither the options nor their labels depend on props.
 */
const EFFORT_MENU_OPTIONS = IN_CHAT_EFFORT_OPTIONS.map((id) => ({ id, name: effortLabel(id) }));

interface ModelControlProps
  extends ModelChoiceProps,
    Pick<FreeformInputProps, 'currentConnection' | 'compactionSettingsOpenRequest'> {
  /** Only of a chat that has been compacted. */
  compactionDiagnostics?: SessionDebugDiagnostics;
}

/**
 * A submenu whose trigger also shows the current value, so that the user can read the setting
 * without opening it.
 */
function Setting({ name, value, children }: { name: string; value: string; children: ReactNode }) {
  return (
    <DropdownSub>
      <DropdownSubTrigger>
        {name}
        <span className="flex-1 pl-6 text-right text-muted-foreground">{value}</span>
      </DropdownSubTrigger>
      <DropdownSubPanel>{children}</DropdownSubPanel>
    </DropdownSub>
  );
}

/**
 * Serves both as the content of the "Context" submenu and as the whole panel. It takes the
 * effective model's id rather than `currentModel`, because the windows on offer depend on the
 * model that would really be used.
 */
function ContextWindowChoice({
  modelId,
  contextWindowBeforeCompaction,
  onContextWindowBeforeCompactionChange,
  compactionDiagnostics: diagnostics,
}: ModelControlProps & { modelId: string }) {
  // The leading `undefined` choice stands for no window of the user's own. The mark goes to the
  // last listed window that is not above the stored value, so a value that this model doesn't
  // offer still marks a neighbour: with 100000 and 200000 listed in that order, a stored 150000
  // marks 100000. An unset value counts as 0, which matches no positive window and so leaves
  // `undefined` marked.
  const windows = getContextWindowsBeforeCompactionForModel(modelId);
  return (
    <>
      <DropdownLabel>Context before compaction</DropdownLabel>
      <ChoiceList
        choices={[undefined, ...windows].map((id) => ({
          id,
          name: formatContextWindowBeforeCompaction(id) + (id ? ' tokens' : ''),
        }))}
        chosen={windows.findLast((tokens) => tokens <= (contextWindowBeforeCompaction ?? 0))}
        onChoose={onContextWindowBeforeCompactionChange}
      />
      {diagnostics?.lastCompactAt && (
        <DropdownLabel className="font-normal">
          Compacted {formatElapsedAgo(diagnostics.lastCompactAt)} · {describeCompactionState(diagnostics)}
        </DropdownLabel>
      )}
    </>
  );
}

/** Picks the session's connection, model, effort, context window and image model, as far as its owner can change them. */
export const ModelControl = memo(function ModelControl(props: ModelControlProps) {
  const { connectionUnavailable, compactionSettingsOpenRequest, onModelChange, onEffortChange } = props;
  const { llmConnections } = useLlmConnections();
  // The menu marks `effectiveModel`, which can differ from `props.currentModel`, for instance when
  // the connection has only its own default model to offer.
  const { connection, effectiveModel, currentModelDisplayName, availableModels } = deriveModelControlState(
    props.currentModel,
    props.currentConnection,
    llmConnections,
  );
  // The hook has to stay on the left of `&&`: behind `connection` it would be skipped in some
  // renders, which React forbids.
  const connectionIcon = useShowsConnectionIcons() && connection && (
    <LlmConnectionIcon connection={connection} size={12} />
  );
  const canRoute = useIsOffered('modelRouting');
  const offersImages = useIsOffered('images');
  // An unset or unknown id falls back to the first option, so there is a name to show in any case.
  const imageModel = IMAGE_MODEL_OPTIONS.find(({ id }) => id === props.imageModel) ?? IMAGE_MODEL_OPTIONS[0];

  const [isOpen, setOpen] = useState(false);
  const [showsOnlyContext, setShowsOnlyContext] = useState(false);
  // Starts out equal to the prop, so a request that is already there on mount doesn't open the
  // menu. Only a later change of its value does.
  const [seenRequest, setSeenRequest] = useState(compactionSettingsOpenRequest);
  // State is set during rendering here, and React then renders again at once with the new values.
  // `setSeenRequest` makes the condition false in that second pass; without it the component would
  // render in a loop.
  if (seenRequest !== compactionSettingsOpenRequest) {
    setSeenRequest(compactionSettingsOpenRequest);
    setShowsOnlyContext(true);
    setOpen(true);
  }

  const tooltip = onEffortChange ? `Model · ${effortLabel(props.effort)}` : 'Model';
  const contextChoice = <ContextWindowChoice {...props} modelId={effectiveModel} />;
  // A choice of connections is needed when there are several, or when the chat's own is gone, even
  // if just one is left to switch to. Otherwise a flat list of models will do, and it passes the
  // connection's slug along with the chosen model.
  const allChoices = (
    <>
      {connectionUnavailable && (
        <DropdownLabel className="max-w-60 whitespace-normal font-normal text-xs">
          This chat's connection is no longer available. Choose another one.
        </DropdownLabel>
      )}
      {connectionUnavailable || llmConnections.length > 1 ? (
        <ConnectionModelMenu
          connections={llmConnections}
          effectiveConnection={connection?.slug}
          currentModel={effectiveModel}
          connectionFixed={props.connectionFixed}
          onConnectionChange={props.onConnectionChange}
          onModelChange={onModelChange}
        />
      ) : (
        <ChoiceList
          choices={describeAuto(availableModels, canRoute)}
          chosen={effectiveModel}
          onChoose={(modelId) => onModelChange?.(modelId, connection?.slug)}
        />
      )}
      {onEffortChange && (
        <>
          <DropdownSeparator />
          <Setting name="Effort" value={effortLabel(props.effort)}>
            <ChoiceList choices={EFFORT_MENU_OPTIONS} chosen={props.effort} onChoose={onEffortChange} />
          </Setting>
        </>
      )}
      {props.onContextWindowBeforeCompactionChange && (
        <Setting
          name="Context"
          value={formatContextWindowBeforeCompaction(props.contextWindowBeforeCompaction)}
        >
          {contextChoice}
        </Setting>
      )}
      {props.onImageModelChange && offersImages && (
        <Setting name="Image model" value={imageModel.name}>
          <ChoiceList
            choices={IMAGE_MODEL_OPTIONS}
            chosen={imageModel.id}
            onChoose={props.onImageModelChange}
          />
        </Setting>
      )}
    </>
  );

  return (
    <DropdownMenu
      open={isOpen}
      onOpenChange={(open) => {
        setOpen(open);
        // Opening through the trigger brings back the full menu. Closing leaves the flag alone, so
        // that the content doesn't change while the panel goes away.
        if (open) setShowsOnlyContext(false);
      }}
    >
      <DropdownTrigger asChild>
        <ComposerPill
          data-testid="model-control"
          variant="expanded-empty"
          indicator="chevron"
          menuState={isOpen ? 'open' : 'closed'}
          icon={connectionUnavailable ? <TriangleAlert className="size-3.5" /> : connectionIcon}
          label={connectionUnavailable ? 'Unavailable' : currentModelDisplayName}
          tooltip={connectionUnavailable ? 'Connection unavailable' : tooltip}
          className={connectionUnavailable ? 'text-destructive-text' : undefined}
        />
      </DropdownTrigger>
      <DropdownPanel side="top" align="end" sideOffset={8} minWidth="min-w-56">
        {showsOnlyContext ? contextChoice : allChoices}
      </DropdownPanel>
    </DropdownMenu>
  );
});
