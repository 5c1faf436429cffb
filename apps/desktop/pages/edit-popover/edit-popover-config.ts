/*
 * Turns a key and a path into the props with which a popover has an agent edit one particular
 * file. A table maps each key to a builder that is made once, when the module loads, and holds
 * everything but the path. getEditConfig checks the key and hands the caller's path to that
 * builder. The label, file path and guidance in the result later form the block in front of the
 * user's request. The file itself is not read here; its path is only put together as a string.
 */
import type { EditRequestContext } from './edit-request';

/** Spread into an `EditPopover`. */
export interface EditPopoverConfig {
  /**
   * Written out again in front of each request that the session gets, not just the first.
   */
  context: EditRequestContext;
  /** A sample request. */
  example: string;
  /**
   * Missing from the result unless an entry sets it, because the rest of a definition is passed on
   * as it stands.
   */
  overridePlaceholder?: string;
  /**
   * Also the React key of the popover's body, so a change of model while it is open mounts the
   * body anew.
   */
  model: 'sonnet' | 'haiku';
  /**
   * The same for each entry, so editConfig fills it in and a definition has no say in it.
   */
  systemPromptPreset: 'mini';
}

/**
 * What an entry of the table spells out. The two omitted members are derived by editConfig: the
 * context from label, file and guidance, the preset from a constant.
 */
interface EditContextDefinition extends Omit<EditPopoverConfig, 'context' | 'systemPromptPreset'> {
  /**
   * Used twice in the end: between the label tags that the agent reads and as the text of the
   * badge that the user sees.
   */
  label: string;
  /** The file within the folder that the caller passes. Without it the caller passes the file itself. */
  file?: string;
  /**
   * Addressed to the agent, not to the user. It becomes the text between the context tags, which
   * the message's badge covers.
   */
  guidance: string;
}

/**
 * Takes out the three members that make up the request context. Whatever is left in rest (model,
 * example and perhaps a placeholder) goes into the result unchanged, so a new optional member of
 * EditPopoverConfig needs no change here. The result is a function because the path is known only
 * when getEditConfig is called.
 */
function editConfig({ label, file, guidance, ...rest }: EditContextDefinition) {
  // With the file "SKILL.md" and the path "/skills/lint" the file path becomes
  // "/skills/lint/SKILL.md". The slash is added here, so the folder has to come without one at its
  // end. An entry without a file, such as default-permissions, uses the path exactly as given.
  return (path: string): EditPopoverConfig => ({
    context: { label, filePath: file ? `${path}/${file}` : path, context: guidance },
    systemPromptPreset: 'mini',
    ...rest,
  });
}

/**
 * The keys are also the type of getEditConfig's first parameter, so a new entry can be used by
 * callers at once. Entries may share a file and differ in guidance: skill-instructions and
 * skill-metadata both edit SKILL.md, one below the frontmatter and one within it, and edit-labels
 * and add-label share labels/config.json. Tool names such as config_validate, field names and
 * documentation paths stand in the guidance as plain text that the compiler does not check, so a
 * renamed one has to be changed here by hand.
 */
const EDIT_CONFIGS = {
  'workspace-permissions': editConfig({
    label: 'Permission Settings',
    file: 'permissions.json',
    model: 'sonnet',
    example: 'Block the Bash tool in this workspace',
    guidance:
      'The user is on the Settings Screen and pressed the edit button on Workspace Permission settings. Their intent is likely to update the setting immediately unless otherwise specified. The permissions.json file configures workspace-level tool controls. The only live field is disallowedTools, which blocks specific SDK tools for the workspace. After editing, call config_validate with target "permissions" to verify the changes. Confirm clearly when done.',
  }),
  'default-permissions': editConfig({
    label: 'Default Permissions',
    model: 'sonnet',
    example: 'Disallow the WebFetch tool by default',
    guidance:
      'The user is editing app-level default permissions (~/.ostral/permissions/default.json). This file configures app-level default tool controls that apply to all workspaces. The only live field is disallowedTools. Be careful - these are app-wide defaults. After editing, call config_validate with target "permissions" to verify the changes. Confirm clearly when done.',
  }),
  'skill-instructions': editConfig({
    label: 'Skill Instructions',
    file: 'SKILL.md',
    model: 'haiku',
    example: 'Add error handling guidelines',
    guidance:
      'The user is editing skill instructions in SKILL.md. IMPORTANT: Preserve the YAML frontmatter (between --- markers) at the top of the file. Focus on editing the markdown content after the frontmatter. The skill instructions guide the AI on how to use this skill. After editing, call skill_validate with the skill slug to verify the changes. Confirm clearly when done.',
  }),
  'skill-metadata': editConfig({
    label: 'Skill Metadata',
    file: 'SKILL.md',
    model: 'haiku',
    example: 'Update the skill description',
    guidance:
      'The user is editing skill metadata in the YAML frontmatter of SKILL.md. Frontmatter fields: name (required), description (required), globs (optional array), alwaysAllow (optional array). Keep the content after the frontmatter unchanged unless specifically requested. After editing, call skill_validate with the skill slug to verify the changes. Confirm clearly when done.',
  }),
  'source-guide': editConfig({
    label: 'Connected App Documentation',
    file: 'guide.md',
    model: 'haiku',
    example: 'Add rate limit documentation',
    guidance:
      'The user is editing source documentation (guide.md). This file provides context to the AI about how to use this source - rate limits, API patterns, best practices. Keep content clear and actionable. Confirm clearly when done.',
  }),
  'source-config': editConfig({
    label: 'Connected App Configuration',
    file: 'config.json',
    model: 'sonnet',
    example: 'Update the display name',
    guidance:
      'The user is editing source configuration (config.json). Be careful with JSON syntax. Fields include: type, slug, name, tagline, iconUrl, and transport-specific settings (mcp, api, local). Do NOT modify the slug unless explicitly requested. After editing, verify the JSON is valid. Confirm clearly when done.',
  }),
  'preferences-notes': editConfig({
    label: 'Preferences Notes',
    model: 'haiku',
    example: 'Add coding style preferences',
    guidance:
      'The user is editing the notes field in their preferences (~/.ostral/preferences.json). This is a JSON file. Only modify the "notes" field unless explicitly asked otherwise. The notes field is free-form text that provides context about the user to the AI. After editing, call config_validate with target "preferences" to verify the changes. Confirm clearly when done.',
  }),
  'edit-labels': editConfig({
    label: 'Label Configuration',
    file: 'labels/config.json',
    model: 'haiku',
    example: 'Add a "Bug" label with the bug icon',
    guidance:
      'The user wants to customize session labels (sidebar grouping). Labels are stored in labels/config.json as a flat list. Each label has: id (slug, globally unique), name (display), icon (Lucide icon name, e.g. "briefcase"). Array position determines sidebar display order. Read ~/.ostral/docs/labels.md for full format reference. Confirm clearly when done.',
  }),
  'add-label': editConfig({
    label: 'Add Label',
    file: 'labels/config.json',
    model: 'haiku',
    example: 'A "Bug" label with the bug icon',
    overridePlaceholder: 'What label would you like to create?',
    guidance:
      'The user wants to create a new label from the # inline menu. Labels are stored in labels/config.json as a flat list. Each label has: id (slug, globally unique), name (display), icon (Lucide icon name, e.g. "briefcase"). Read ~/.ostral/docs/labels.md for full format reference. Confirm clearly when done.',
  }),
  'edit-views': editConfig({
    label: 'Views Configuration',
    file: 'views.json',
    model: 'haiku',
    example: 'Add a "Stale" view for sessions inactive > 7 days',
    guidance:
      'The user wants to edit views (dynamic, expression-based filters). Views are stored in views.json at the workspace root under a "views" array. Each view has: id (unique slug), name (display text), description (optional), color (optional EntityColor), expression (Filtrex string). Expressions are evaluated against session context fields: name, preview, model, lastMessageRole, lastUsedAt, createdAt, messageCount, labelCount, isFlagged, hasUnread, isProcessing, hasPendingPlan, tokenUsage.*, labels. Available functions: daysSince(timestamp), contains(array, value). Colors use EntityColor format: string shorthand (e.g. "orange") or { light, dark } object. Confirm clearly when done.',
  }),
  'edit-tool-icons': editConfig({
    label: 'Tool Icons',
    model: 'haiku',
    example: 'Add an icon for my custom CLI tool "deploy"',
    guidance:
      'The user wants to edit CLI tool icon mappings. The file is tool-icons.json in ~/.ostral/tool-icons/. Icon image files live in the same directory. Schema: { version: 1, tools: [{ id, displayName, icon, commands }] }. Each tool has: id (unique slug), displayName (shown in UI), icon (filename like "git.ico"), commands (array of CLI command names). Supported icon formats: .png, .ico, .svg, .jpg. Icons display at 20x20px. Read ~/.ostral/docs/tool-icons.md for full format reference. After editing, call config_validate with target "tool-icons" to verify the changes are valid. Confirm clearly when done.',
  }),
};

/**
 * Whether the path must be a folder or a file depends on the entry, and the type does not tell
 * them apart: "source-guide" wants the folder that holds guide.md, "edit-tool-icons" the file
 * itself. Each call builds a new object with a new context, so the result should not be compared
 * by identity between renders.
 */
export function getEditConfig(key: keyof typeof EDIT_CONFIGS, path: string): EditPopoverConfig {
  // The type already limits the key, so this catches one that got past the compiler, for instance
  // through a cast. Only the table's own keys count: "toString" is inherited by the object and
  // would otherwise be called as if it were a builder.
  if (!Object.hasOwn(EDIT_CONFIGS, key))
    throw new Error(`Unknown edit context key: ${key}. Add it to EDIT_CONFIGS in edit-popover-config`);
  return EDIT_CONFIGS[key](path);
}
