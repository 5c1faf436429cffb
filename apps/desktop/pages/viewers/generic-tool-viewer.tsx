/*
 * Lays out a tool's result from a summary prepared by the caller: the tool's input if its name is
 * known, then the headline, the fields and the raw response. The only state kept here is whether
 * the raw response is unfolded. An error goes to the overlay as a banner, while the summary is
 * still passed as its content.
 */
import { ChevronRight, CircleAlert, ExternalLink, Plug } from 'lucide-react';
import { Fragment, type MouseEvent, useState } from 'react';
import { JsonTree } from '../rich-content/json/json-tree';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { ToolInputSection } from './tool-input-section';
import type { McpToolSummary } from './tool-results/mcp-tool-summary';
import { ViewerContentFrame } from './viewer-content-frame';
import { errorBanner, type ToolCallProps, type ViewerProps } from './viewer-props';

/**
 * Keyed by the icon name in the summary, so a new name there needs an entry here.
 */
const ICONS = { failure: CircleAlert, result: Plug };

interface GenericToolViewerProps extends ViewerProps, ToolCallProps, McpToolSummary {
  title: string;
  onOpenUrl?: (url: string) => void;
}

/**
 * Without a URL the headline stays plain text. With one it is a real link, which keeps its address
 * available to the browser even where onOpenUrl handles the click.
 */
function Headline({
  headline,
  url,
  onOpenUrl,
}: Pick<GenericToolViewerProps, 'headline' | 'url' | 'onOpenUrl'>) {
  if (!url) return headline;
  const open = (event: MouseEvent) => {
    // Leaves before preventDefault, so that without a handler the link still opens by its own
    // target.
    if (!onOpenUrl) return;
    event.preventDefault();
    onOpenUrl(url);
  };
  return (
    <a
      href={url}
      target="_blank"
      rel="noreferrer noopener"
      className="focus-ring rounded-sm hover:underline"
      onClick={open}
    >
      {headline}
      <ExternalLink className="ml-1.5 inline size-3.5 text-muted-foreground" />
    </a>
  );
}

/**
 * Starts folded, and builds the content only while open, so a large response costs no drawing
 * until it is asked for. A string is printed with its line breaks kept; any other value goes into
 * a tree.
 */
function RawResponse({ parsed }: { parsed: unknown }) {
  const [open, setOpen] = useState(false);
  return (
    <div className="space-y-2">
      <Button
        variant="ghost"
        size="xs"
        aria-expanded={open}
        className="-ml-2 text-muted-foreground"
        onClick={() => setOpen(!open)}
      >
        <ChevronRight className={cn('transition-transform', open && 'rotate-90')} />
        {open ? 'Hide raw response' : 'View raw response'}
      </Button>
      {open && (
        <div className="rounded-lg border p-3">
          {typeof parsed === 'string' ? (
            <pre className="wrap-anywhere whitespace-pre-wrap font-mono text-xs">{parsed}</pre>
          ) : (
            <JsonTree value={parsed} openDepth={1} />
          )}
        </div>
      )}
    </div>
  );
}

/** The result of an MCP tool, condensed to a headline and a few fields. */
export function GenericToolViewer(props: GenericToolViewerProps) {
  // The empty default lets the field list be skipped by its length alone. Field labels serve as
  // React keys, so they must differ within one summary.
  const { isOpen, onClose, error, label, icon, title, subtitle, fields = [], qualifiedToolName } = props;
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: ICONS[icon], label, variant: 'blue' }}
      title={title}
      error={errorBanner('Tool Failed', error)}
    >
      <ViewerContentFrame title={label}>
        <div className="space-y-5 p-6">
          {qualifiedToolName && <ToolInputSection toolName={qualifiedToolName} input={props.toolInput} />}
          <div>
            <h3 className="wrap-anywhere font-semibold text-lg">
              <Headline {...props} />
            </h3>
            {subtitle && <p className="mt-1 text-muted-foreground text-xs">{subtitle}</p>}
          </div>
          {fields.length > 0 && (
            <dl className="grid grid-cols-[auto_minmax(0,1fr)] items-baseline gap-x-6 gap-y-2">
              {fields.map((field) => (
                <Fragment key={field.label}>
                  <dt className="text-muted-foreground">{field.label}</dt>
                  <dd className={cn('wrap-anywhere whitespace-pre-wrap', field.mono && 'font-mono text-xs')}>
                    {field.value}
                  </dd>
                </Fragment>
              ))}
            </dl>
          )}
          <RawResponse parsed={props.parsed} />
        </div>
      </ViewerContentFrame>
    </PreviewOverlay>
  );
}
