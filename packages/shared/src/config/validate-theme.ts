/*
 * Checks preset themes against one zod schema, either as text with a full list of issues or as a
 * file on disk with a plain yes or no.
 */
import type { ConfigValidationResult } from '@ostral/core/config/validation-result';
import { COLOR_KEYS } from '@ostral/core/themes/theme';
import { z } from 'zod';
import { validateFileText, validateJsonText } from './json-validation';

const FILE = 'theme.json';

const optionalText = z.string().optional();
/**
 * Only the length is tested: any non-empty string passes, whatever color notation it uses.
 */
const color = z.string().min(1).optional();

/**
 * The closing refinement needs at least one key from COLOR_KEYS, and not every color field here is
 * among them: a theme whose only color is `paper` fails. The empty object schema for `dark`
 * accepts an object with any keys.
 */
const PresetThemeSchema = z
  .object({
    name: z.string().min(1, 'Theme name is required'),
    description: optionalText,
    author: optionalText,
    license: optionalText,
    source: optionalText,
    supportedModes: z.array(z.enum(['light', 'dark'])).optional(),
    background: color,
    foreground: color,
    accent: color,
    info: color,
    success: color,
    destructive: color,
    paper: color,
    navigator: color,
    input: color,
    popover: color,
    popoverSolid: color,
    mode: z.enum(['solid', 'scenic']).optional(),
    backgroundImage: optionalText,
    dark: z.object({}).optional(),
    shikiTheme: z.object({ light: optionalText, dark: optionalText }).optional(),
  })
  .refine(
    (theme) => COLOR_KEYS.some((key) => key in theme),
    'Theme must have at least one color property (background, foreground, accent, info, success, or destructive)',
  );

export function validateThemeContent(text: string, file = FILE): ConfigValidationResult {
  return validateJsonText(text, file, PresetThemeSchema);
}

export function isValidThemeFile(filePath: string): boolean {
  return validateFileText(filePath, FILE, validateThemeContent).valid;
}
