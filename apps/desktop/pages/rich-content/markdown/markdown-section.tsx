/*
 * Draws one section of a markdown text: a heading with a toggle beside it, and the content below
 * while the section is open. The collapsed state comes from the context if one is provided,
 * otherwise from the component's own state, and the button writes to the same place that is read.
 */
import { ChevronDown } from 'lucide-react';
import { Children, createContext, type ReactNode, useContext, useState } from 'react';
import { cn } from '../../ui/cn';

export interface MarkdownSectionState {
  collapsedSections: ReadonlySet<string>;
  toggleSection: (sectionId: string) => void;
}

/** Provide this to keep the collapsed sections of one text outside it. Otherwise each section keeps its own. */
export const MarkdownSectionContext = createContext<MarkdownSectionState | null>(null);

interface CollapsibleMarkdownSectionProps {
  sectionId: string;
  headingLevel: number;
  /** The heading, then the content. */
  children: ReactNode;
}

export function CollapsibleMarkdownSection({
  sectionId,
  headingLevel,
  children,
}: CollapsibleMarkdownSectionProps) {
  const shared = useContext(MarkdownSectionContext);
  const [ownCollapsed, setOwnCollapsed] = useState(false);
  // A shared set lists only what is collapsed, so an id that it lacks is open. The own state
  // starts at false for the same result.
  const isCollapsed = shared ? shared.collapsedSections.has(sectionId) : ownCollapsed;
  // Line breaks between blocks arrive as children too, and one in front would be taken for the
  // heading. `toArray` also gives the elements keys, which `content` needs because it is rendered
  // as an array.
  const [heading, ...content] = Children.toArray(children).filter((child) => child !== '\n');

  return (
    <div
      className="markdown-section mt-4 first:mt-0"
      data-section-id={sectionId}
      data-heading-level={headingLevel}
    >
      <div className="group/heading flex items-center has-[>:dir(rtl)]:flex-row-reverse gap-1 *:my-0">
        {heading}
        <button
          type="button"
          aria-expanded={!isCollapsed}
          aria-label={isCollapsed ? 'Expand section' : 'Collapse section'}
          className={cn(
            'focus-ring rounded-sm p-0.5 text-muted-foreground hover:bg-foreground/6 focus-visible:opacity-100 group-hover/heading:opacity-100',
            isCollapsed ? '-rotate-90' : 'opacity-0',
          )}
          onClick={() => (shared ? shared.toggleSection(sectionId) : setOwnCollapsed(!isCollapsed))}
        >
          <ChevronDown className="size-3.5" />
        </button>
      </div>
      {!isCollapsed && content}
    </div>
  );
}
