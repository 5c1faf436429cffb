export interface ConfigValidationIssue {
  /** The file as shown to the user, relative to its workspace or to the configuration folder. */
  file: string;
  /** Where in the file; empty for the file as a whole. */
  path: string;
  message: string;
  severity: 'error' | 'warning';
  suggestion?: string;
}

export interface ConfigValidationResult {
  valid: boolean;
  errors: ConfigValidationIssue[];
  warnings: ConfigValidationIssue[];
}

export function errorIssue(
  file: string,
  path: string,
  message: string,
  suggestion?: string,
): ConfigValidationIssue {
  return { file, path, message, severity: 'error', ...(suggestion !== undefined && { suggestion }) };
}

export function warningIssue(
  file: string,
  path: string,
  message: string,
  suggestion?: string,
): ConfigValidationIssue {
  return { ...errorIssue(file, path, message, suggestion), severity: 'warning' };
}

/** Sorts issues by severity, keeping their order. */
export function toValidationResult(issues: readonly ConfigValidationIssue[] = []): ConfigValidationResult {
  const errors = issues.filter((issue) => issue.severity === 'error');
  const warnings = issues.filter((issue) => issue.severity === 'warning');
  return { valid: errors.length === 0, errors, warnings };
}

export function mergeValidationResults(results: readonly ConfigValidationResult[]): ConfigValidationResult {
  return toValidationResult(results.flatMap((result) => [...result.errors, ...result.warnings]));
}

function formatIssue({ file, path, message, suggestion }: ConfigValidationIssue): string[] {
  const line = `- \`${file}\` at \`${path}\`: ${message}`;
  return suggestion ? [line, `  → ${suggestion}`] : [line];
}

/** The result as a Markdown report. */
export function formatValidationResult({ valid, errors, warnings }: ConfigValidationResult): string {
  if (valid && warnings.length === 0) return 'All configuration files are valid.';
  const lines = [valid ? 'Configuration is valid with warnings:' : 'Configuration has errors:', ''];
  if (errors.length > 0) lines.push('**Errors:**', ...errors.flatMap(formatIssue), '');
  if (warnings.length > 0) lines.push('**Warnings:**', ...warnings.flatMap(formatIssue));
  return lines.join('\n');
}
