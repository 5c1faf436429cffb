/*
 * Offers the agent two tools that make or edit pictures through the backend's image service. Each
 * handler settles on a model, posts a JSON body, reads the reply leniently, saves the pictures in
 * the session's data folder and answers with a preview block for the agent to copy. The session's
 * preferred model is looked up on each call and outranks what the agent asks for. A refusal by the
 * service, an unreadable source and a failed download come back as error results or notes, so the
 * agent can react to them.
 */
import { mkdir } from 'node:fs/promises';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { z } from 'zod';
import { getSessionDataPath } from '../../sessions/session-paths';
import { askEgressService, type EgressService, jsonPost } from '../egress-request';
import { findInputFile, readInputFile } from '../find-input-file';
import { getSessionImageModel } from '../session-image-model';
import type { SessionToolScope } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';
import { toolsLog } from '../tools-log';
import { describeImagePreview, saveImage } from './image-files';

/**
 * The keys have to cover modelSchema, because handleGenerateImage looks up the parsed model here.
 * The names end up in the preview block and in the metadata file beside each picture.
 */
const IMAGE_MODEL_DISPLAY_NAMES = {
  'gpt-image-2': 'GPT Image 2',
  'nano-banana-pro': 'Nano Banana Pro',
  'flux-pro-ultra': 'FLUX Pro Ultra',
  'flux-dev': 'FLUX.1 Dev',
};
/** Also the only model that takes a quality. */
const DEFAULT_MODEL = 'gpt-image-2';
/**
 * Sent only for an edit with flux-dev; the other variants have no such field.
 */
const IMAGE_TO_IMAGE_STRENGTH = 0.75;

const NO_IMAGES = 'The image service returned no images.';
const COPY_THE_BLOCK =
  'Returns a ready-to-use `image-preview` code block. **Copy the block from the tool result exactly as-is** — do not modify it.';

const GENERATION: EgressService = {
  family: 'image',
  signedOut: 'Image generation requires managed backend authentication.',
  action: 'Image generation',
  target: 'image backend egress',
  refusal: 'Image backend egress error',
};
/**
 * Only the wording differs from generation; family, target and refusal are shared through the
 * spread.
 */
const EDITING: EgressService = {
  ...GENERATION,
  signedOut: 'Image editing requires managed backend authentication.',
  action: 'Image edit',
};

/**
 * Serves twice: it limits what the agent may pass, and it checks the session's preference in
 * handleGenerateImage.
 */
const modelSchema = z.enum(['gpt-image-2', 'nano-banana-pro', 'flux-pro-ultra', 'flux-dev']);
const outputFields = {
  quality: z
    .enum(['low', 'medium', 'high'])
    .optional()
    .describe('GPT Image 2 quality setting. Default for GPT Image 2: medium'),
  output_format: z.enum(['jpeg', 'png']).optional().describe('Image format. Default: jpeg'),
};
const generateSchema = z.object({
  prompt: z.string().min(1).describe('Text description of the image to generate'),
  model: modelSchema
    .optional()
    .describe(
      'Model to use. gpt-image-2: preferred balanced quality/cost. nano-banana-pro: best prompt adherence ($0.15/img). flux-pro-ultra: good quality + aesthetics ($0.06/img). flux-dev: fast + cheap ($0.025/img)',
    ),
  image_size: z
    .enum(['square', 'square_hd', 'landscape_4_3', 'landscape_16_9', 'portrait_4_3', 'portrait_16_9'])
    .optional()
    .describe('Output size/aspect ratio. Default: landscape_4_3'),
  num_images: z
    .number()
    .int()
    .min(1)
    .max(4)
    .optional()
    .describe('Number of images to generate (1-4). Default: 1'),
  seed: z.number().int().optional().describe('Random seed for reproducible generation'),
  ...outputFields,
});
/**
 * There is no model field, so the agent cannot choose one for an edit: the session's preference or
 * the default decides.
 */
const editSchema = z.object({
  prompt: z.string().min(1).describe('Description of the edit to make to the image'),
  source_image: z.string().min(1).describe('Absolute path to the source image to edit'),
  ...outputFields,
});
/**
 * Parsing with this does not throw. A malformed entry becomes {} and keeps its place, a malformed
 * seed is dropped, and a reply of any other shape counts as one without images. For example,
 * images of [{ url: 5 }, { url: "x" }] become [{}, { url: "x" }].
 */
const replySchema = z
  .object({
    images: z.array(z.object({ url: z.string().optional() }).catch({})),
    seed: z.union([z.number(), z.string()]).optional().catch(undefined),
  })
  .catch({ images: [] });

/**
 * With recursive set, a folder that already exists is no error. The handlers call this only once
 * the service has returned images, so a refused request creates no folder.
 */
async function openDataFolder({ sessionId, workspaceRootPath }: SessionToolScope): Promise<string> {
  const dir = getSessionDataPath(workspaceRootPath, sessionId);
  await mkdir(dir, { recursive: true });
  return dir;
}

/** The user has paid for it, so the agent can still fetch it. */
function describeLostImage(subject: string, url: string, error: unknown): string {
  return `${subject} was made, but could not be downloaded: ${toErrorMessage(error)}. Try to fetch it from ${url} before you order another.`;
}

async function handleGenerateImage(
  scope: SessionToolScope,
  input: z.output<typeof generateSchema>,
): Promise<ToolResult> {
  const {
    prompt,
    image_size = 'landscape_4_3',
    num_images = 1,
    output_format = 'jpeg',
    quality = 'medium',
    seed,
  } = input;
  // The session's preference comes first, then the agent's choice, then the default.
  const key = getSessionImageModel(scope.sessionId) ?? input.model ?? DEFAULT_MODEL;
  // The preference did not pass through the tool's input schema, so the key is checked here. An
  // unknown one yields undefined and is reported with the list of valid names before anything is
  // ordered.
  const model = modelSchema.safeParse(key).data;
  if (!model)
    return errorResult(`Error: Unknown model "${key}". Available: ${modelSchema.options.join(', ')}`);
  // Quality goes out only with the one model that takes it. An undefined seed drops out when the
  // body becomes JSON.
  const body = {
    prompt,
    image_size,
    num_images,
    output_format,
    ...(model === DEFAULT_MODEL && { quality }),
    seed,
    model,
  };
  const answer = await askEgressService(
    GENERATION,
    scope.sessionId,
    '/api/v1/egress/image/generate',
    jsonPost(body),
  );
  if (!answer.ok) return errorResult(answer.error);
  const reply = replySchema.parse(answer.data);
  if (reply.images.length === 0) return errorResult(NO_IMAGES);

  const dir = await openDataFolder(scope);
  const modelName = IMAGE_MODEL_DISPLAY_NAMES[model];
  const paths: string[] = [];
  // Compared with undefined because 0 is a valid seed and has to be reported too.
  const notes = reply.seed === undefined ? [] : [`Seed: ${reply.seed}`];
  // An entry without a URL is skipped but still uses up its index. With URLs in the first and
  // third of three entries, the file names end in -0 and -2, while the preview labels them
  // Variation 1 and 2.
  for (const [index, { url }] of reply.images.entries()) {
    if (!url) continue;
    // The try stands inside the loop so that one failed download becomes a note and the remaining
    // pictures are still saved.
    try {
      paths.push(
        await saveImage(url, dir, `generated-image-${Date.now()}-${index}.${output_format}`, modelName),
      );
    } catch (error) {
      notes.push(describeLostImage(`Image ${index + 1}`, url, error));
    }
  }
  // The notes go along because they hold the URLs from which the agent can still fetch the
  // pictures.
  if (paths.length === 0)
    return errorResult(
      ['The image service returned images, but none could be downloaded.', ...notes].join('\n'),
    );

  toolsLog.debug(`generate_image succeeded: ${paths.join(', ')}`);
  // Counts what was saved, not what was ordered; any shortfall from failed downloads shows in the
  // notes.
  const subject = paths.length === 1 ? 'Image' : `${paths.length} images`;
  const summary = [`${subject} generated successfully.`, ...notes].join('\n');
  return textResult(`${summary}\n\n${describeImagePreview(paths, prompt, modelName)}`);
}

/** How each model takes the source picture. FLUX Pro Ultra cannot edit, so Nano Banana Pro stands in. */
function editVariant(model: string, source: string, quality = 'medium') {
  // This model takes a single image_url with a strength, whereas the others take a list,
  // image_urls.
  if (model === 'flux-dev')
    return {
      modelName: IMAGE_MODEL_DISPLAY_NAMES[model],
      fields: { image_url: source, strength: IMAGE_TO_IMAGE_STRENGTH },
    };
  if (model === DEFAULT_MODEL)
    return { modelName: IMAGE_MODEL_DISPLAY_NAMES[model], fields: { image_urls: [source], quality } };
  // Every model name not handled above ends here, not only Nano Banana Pro.
  return { modelName: IMAGE_MODEL_DISPLAY_NAMES['nano-banana-pro'], fields: { image_urls: [source] } };
}

async function handleEditImage(
  scope: SessionToolScope,
  input: z.output<typeof editSchema>,
): Promise<ToolResult> {
  const { prompt, output_format = 'jpeg' } = input;
  const { path: sourcePath } = await findInputFile(scope, input.source_image);
  if (!sourcePath) return errorResult(`Error: Source image not found: ${input.source_image}`);
  let source: string;
  try {
    const bytes = await readInputFile(sourcePath);
    // The type comes from the file's ending, in upper or lower case, and not from its content. A
    // file fox.PNG that holds "abc" becomes data:image/png;base64,YWJj.
    source = `data:image/${/\.png$/i.test(sourcePath) ? 'png' : 'jpeg'};base64,${bytes.toString('base64')}`;
  } catch (error) {
    return errorResult(`Error reading source image: ${toErrorMessage(error)}`);
  }

  const model = getSessionImageModel(scope.sessionId) ?? DEFAULT_MODEL;
  const { modelName, fields } = editVariant(model, source, input.quality);
  // The model goes out under the preferred name even where editVariant reports another:
  // flux-pro-ultra is sent as such, but shown as Nano Banana Pro.
  const body = { prompt, ...fields, num_images: 1, output_format, model };
  const answer = await askEgressService(
    EDITING,
    scope.sessionId,
    '/api/v1/egress/image/edit',
    jsonPost(body),
  );
  if (!answer.ok) return errorResult(answer.error);
  // One image was ordered, so only the first is read. No image and an image without a URL get
  // separate messages.
  const [image] = replySchema.parse(answer.data).images;
  if (!image) return errorResult(NO_IMAGES);
  if (!image.url) return errorResult('The image service returned an image with no URL.');

  const dir = await openDataFolder(scope);
  try {
    const path = await saveImage(image.url, dir, `edited-image-${Date.now()}.${output_format}`, modelName);
    toolsLog.debug(`edit_image succeeded: ${path}`);
    return textResult(`Image edited successfully.\n\n${describeImagePreview([path], prompt, modelName)}`);
  } catch (error) {
    // A single picture is at stake here, so losing it fails the whole call, unlike in generation.
    // The message still carries the URL.
    return errorResult(describeLostImage('The edited image', image.url, error));
  }
}

/**
 * The scope is captured in the callback, so each tool works for the session it was created for.
 * The SDK's tool function takes the bare shape of the schema, not the zod object.
 */
export function createGenerateImageTool(scope: SessionToolScope) {
  return tool(
    'generate_image',
    `Generate images from text descriptions through the image service.

${COPY_THE_BLOCK}

The model is controlled by the user's session preference. Do not pass the \`model\` parameter unless the user explicitly names a specific model in their message. It counts only while the session has no preference; the result names the model that was used.`,
    generateSchema.shape,
    (input) => handleGenerateImage(scope, input),
  );
}

export function createEditImageTool(scope: SessionToolScope) {
  return tool(
    'edit_image',
    `Edit an existing image with a text prompt through the image service.

Use this when the user provides or references an image and asks to modify it. Pass the absolute path to the source image.

${COPY_THE_BLOCK}`,
    editSchema.shape,
    (input) => handleEditImage(scope, input),
  );
}
