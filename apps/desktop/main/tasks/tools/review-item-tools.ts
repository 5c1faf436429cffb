/*
 * Lets an agent record findings that call for no work, and dismiss them again. Both handlers pass
 * the workspace id from the closure to the task operations and turn the result into an answer
 * through the same view, so creating and dismissing reply in the same shape.
 */
import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import { newReviewItemSchema, reviewItemSlackSnapshotSchema } from '@ostral/core/tasks/review-item';
import { z } from 'zod';
import type { TaskToolDeps } from './tool-deps';
import { itemResult, reviewItemToolView } from './tool-views';

/**
 * Shared by both tools, so a failed operation is reported in the same way by each.
 */
const reviewItemResult = itemResult('review_item', reviewItemToolView);

/**
 * Takes only the workspace id, not the whole context, because the tools do not differ by the kind
 * of chat. When the agent gives no Slack message, the create handler passes null as slackDetails,
 * not undefined.
 */
export function createReviewItemTools(workspaceId: string, { operations }: TaskToolDeps): SdkTool[] {
  return [
    tool(
      'create_review_item',
      'Create an FYI finding: useful information that the user should see, but that is no work to start.',
      {
        source_id: z
          .uuid()
          .optional()
          .describe('The workspace source id from the connected-apps context, when one applies.'),
        title: newReviewItemSchema.shape.title.describe(
          'A short informational headline. Shape it as a fact, never as a todo or an order.',
        ),
        body: newReviewItemSchema.shape.body.describe(
          'The source-grounded details that the user should know.',
        ),
        slack: reviewItemSlackSnapshotSchema
          .optional()
          .describe(
            'The one Slack message that the finding is about, as you just read it through slack_get_conversation. Fill in only what you saw. Omit this for other items.',
          ),
      },
      async ({ source_id: sourceId, title, body, slack = null }) =>
        reviewItemResult(
          await operations.createReviewItem({ workspaceId, sourceId, title, body, slackDetails: slack }),
        ),
    ),
    tool(
      'dismiss_review_item',
      'Dismiss a review item that is stale, superseded, duplicated or no longer useful.',
      { id: z.uuid().describe("The review item's id.") },
      async ({ id }) => reviewItemResult(await operations.dismissReviewItem(workspaceId, id)),
    ),
  ];
}
