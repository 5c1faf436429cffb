/*
 * Checks config.json and gathers the problems as issues with a path and a suggestion. The schema
 * covers the shape of single members; two further checks cover what it cannot express, namely
 * references between members and unique slugs. Those checks take the parsed config, so they can
 * rely on its types. A missing file is reported as an issue of its own.
 */
import { existsSync } from 'node:fs';
import {
  type ConfigValidationIssue,
  type ConfigValidationResult,
  errorIssue,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { isValidProviderAuthCombination } from '@ostral/core/llm-connections/auth-types';
import { LLM_AUTH_TYPES, LLM_PROVIDER_TYPES } from '@ostral/core/llm-connections/llm-connection';
import { contextWindowsBeforeCompaction } from '@ostral/core/models/context-windows';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import { z } from 'zod';
import { getConfigFilePath } from './config-dir';
import { validateFileText, validateJsonText } from './json-validation';

const FILE = 'config.json';

/**
 * The id and name must not be empty, and createdAt must be a whole number above zero.
 */
const WorkspaceSchema = z.object({
  id: z.string().min(1),
  name: z.string().min(1),
  slug: z.string().optional(),
  sessionId: z.string().optional(),
  icon: z.string().optional(),
  createdAt: z.int().positive(),
});

const LlmConnectionSchema = z.object({
  slug: z.string().min(1),
  name: z.string().min(1),
  providerType: z.enum(LLM_PROVIDER_TYPES),
  authType: z.enum(LLM_AUTH_TYPES),
  baseUrl: z.string().optional(),
  models: z.array(z.union([z.string(), z.object({ id: z.string() })])).optional(),
  defaultModel: z.string().optional(),
  createdAt: z.number(),
});

/**
 * Zod drops keys that are not listed instead of rejecting them, so other settings in the file
 * cause no issue, but the checks below cannot see them either. activeSessionId may be null but
 * must be present.
 */
const StoredConfigSchema = z.object({
  workspaces: z.array(WorkspaceSchema),
  defaultWorkspaceId: z.string().nullish(),
  activeWorkspaceId: z.string().nullish(),
  activeSessionId: z.string().nullable(),
  llmConnections: z.array(LlmConnectionSchema).optional(),
  defaultLlmConnection: z.string().optional(),
  defaultEffort: z.enum(EFFORT_OPTIONS).optional(),
  defaultContextWindowBeforeCompaction: z.literal(contextWindowsBeforeCompaction).optional(),
});

type CheckedConfig = z.infer<typeof StoredConfigSchema>;

function checkDefaultWorkspace({
  workspaces,
  defaultWorkspaceId,
  activeWorkspaceId,
}: CheckedConfig): ConfigValidationIssue[] {
  // The active workspace stands in only when the default is null or absent.
  const id = defaultWorkspaceId ?? activeWorkspaceId;
  // No id, or no workspaces at all, is a valid state. With workspaces 'a' and 'b', the id 'c' is
  // reported.
  if (!id || workspaces.length === 0 || workspaces.some((workspace) => workspace.id === id)) return [];
  return [
    errorIssue(
      FILE,
      defaultWorkspaceId === undefined ? 'activeWorkspaceId' : 'defaultWorkspaceId',
      `Default workspace ID '${id}' does not exist in workspaces array`,
      'Set defaultWorkspaceId to an existing workspace ID or null',
    ),
  ];
}

function checkConnections({ llmConnections, defaultLlmConnection }: CheckedConfig): ConfigValidationIssue[] {
  // Without a list the default connection is not checked. An empty list does go on, so any default
  // named beside it is reported.
  if (!llmConnections) return [];
  const issues: ConfigValidationIssue[] = [];
  // Filled while looping, so it finds duplicates on the way and afterwards holds every slug for
  // the check of the default.
  const slugs = new Set<string>();
  for (const [index, { slug, providerType, authType }] of llmConnections.entries()) {
    const path = `llmConnections[${index}]`;
    // The later entry gets the blame: when the first two connections are both 'a', the path is
    // llmConnections[1].slug.
    if (slugs.has(slug)) {
      issues.push(
        errorIssue(
          FILE,
          `${path}.slug`,
          `Duplicate connection slug '${slug}'`,
          'Each connection must have a unique slug',
        ),
      );
    }
    slugs.add(slug);
    if (!isValidProviderAuthCombination(providerType, authType)) {
      issues.push(
        warningIssue(
          FILE,
          path,
          `Invalid provider/auth combination: providerType='${providerType}' with authType='${authType}'`,
          'Check supported auth types for this provider',
        ),
      );
    }
  }
  // This has to wait until the loop is done, since the default may name the last connection.
  if (defaultLlmConnection && !slugs.has(defaultLlmConnection)) {
    issues.push(
      warningIssue(
        FILE,
        'defaultLlmConnection',
        `Default LLM connection '${defaultLlmConnection}' does not exist in llmConnections array`,
        'Set defaultLlmConnection to an existing connection slug',
      ),
    );
  }
  return issues;
}

export function validateConfig(): ConfigValidationResult {
  const filePath = getConfigFilePath();
  // Tested before reading, so that a first start gets the advice to run setup rather than a
  // complaint about invalid JSON.
  if (!existsSync(filePath)) {
    return toValidationResult([
      errorIssue(FILE, '', 'Config file does not exist', 'Run setup to create initial configuration'),
    ]);
  }
  // Both checks run, so one pass can report workspace and connection problems together.
  const checkRules = (config: CheckedConfig) => [
    ...checkDefaultWorkspace(config),
    ...checkConnections(config),
  ];
  return validateFileText(
    filePath,
    FILE,
    (text) => validateJsonText(text, FILE, StoredConfigSchema, checkRules),
    'Invalid JSON',
  );
}
