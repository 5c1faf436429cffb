export interface RichBlockProps {
  /** The text of the fenced block. While a reply streams it may be incomplete. */
  code: string;
  className?: string;
  /** Given to diagrams only. */
  showExpandButton?: boolean;
}
