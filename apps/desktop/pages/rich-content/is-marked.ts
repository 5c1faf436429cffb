/** Whether the user has selected it, at least in part. What is drawn only near the view is drawn too before it is copied. */
export function isMarked(element: Element): boolean {
  const selection = getSelection();
  return selection?.isCollapsed === false && selection.containsNode(element, true);
}
