/*
 * Offers the agent three checks: of configuration files, of a skill and of a Mermaid diagram. The
 * family builds one context from the workspace root, which the first two tools share; the diagram
 * check needs no files and goes without. Each tool only describes its input and passes it to a
 * core handler, whose response is then converted to the plain result that the engine gets.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import type { SessionToolContext } from '@ostral/session-tools-core/session-tool-context';
import { handleConfigValidate } from '@ostral/session-tools-core/validation/config-validate';
import { handleMermaidValidate } from '@ostral/session-tools-core/validation/mermaid-validate';
import { handleSkillValidate } from '@ostral/session-tools-core/validation/skill-validate';
import { z } from 'zod';
import { DOC_REFS } from '../../docs/docs';
import type { SessionToolFamily } from '../tool-family';
import { convertResult } from '../tool-result';
import { createClaudeContext } from './tool-context';

/**
 * The schema lets `hooks` through although the description does not list it. The handler then
 * refuses it with a message that names the valid targets, which tells the agent more than a schema
 * error.
 */
function createConfigValidateTool(context: SessionToolContext) {
  return tool(
    'config_validate',
    `Validate Ostral's configuration files after editing them, before the changes take effect. The answer lists errors, warnings and suggestions; its first line says whether validation passed.

Targets:
- config: ${DOC_REFS.appRoot}/config.json (workspaces, model, settings)
- preferences: ${DOC_REFS.appRoot}/preferences.json
- permissions: the permissions.json files
- tool-icons: ${DOC_REFS.appRoot}/tool-icons/tool-icons.json
- all: everything`,
    {
      target: z
        .enum(['config', 'preferences', 'permissions', 'hooks', 'tool-icons', 'all'])
        .describe('Which config file(s) to validate'),
    },
    async (args) => convertResult(await handleConfigValidate(context, args)),
  );
}

/**
 * The slug is any string on purpose of the check itself: a malformed one such as `../My Skill!`
 * must reach the handler, which answers with the suggestion `my-skill`.
 */
function createSkillValidateTool(context: SessionToolContext) {
  return tool(
    'skill_validate',
    `Validate the SKILL.md of a skill in this workspace. It checks that:
- the slug is made of lowercase letters, digits and hyphens
- the file exists and can be read
- the YAML frontmatter parses and has a name and a description
- instructions follow the frontmatter, and their amounts stay as they are when it is run

Reference: ${DOC_REFS.skills}`,
    { skillSlug: z.string().describe('The slug of the skill to validate') },
    async (args) => convertResult(await handleSkillValidate(context, args)),
  );
}

function createMermaidValidateTool() {
  return tool(
    'mermaid_validate',
    `Validate Mermaid syntax before writing a diagram into your answer. Use it for a diagram with many nodes or relationships, when you are unsure of a diagram type's syntax, or when a diagram failed to render.

Reference: ${DOC_REFS.mermaid}`,
    {
      code: z.string().describe('The mermaid diagram code to validate'),
      render: z.boolean().optional().describe('Also attempt to render (catches layout errors)'),
    },
    async (args) => convertResult(await handleMermaidValidate(args, DOC_REFS.mermaid)),
  );
}

/**
 * With no gate and no local app, this family passes the filter of every session server. The order
 * of the returned array is the order in which the agent sees the tools.
 */
export const validationTools: SessionToolFamily = {
  createTools({ workspaceRootPath }) {
    const context = createClaudeContext(workspaceRootPath);
    return [createConfigValidateTool(context), createSkillValidateTool(context), createMermaidValidateTool()];
  },
};
