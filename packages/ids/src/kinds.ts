/*
 * Declares one constant for each kind of id by passing a brand, a prefix and sometimes a
 * description through `kind` to `definePrefixedUuidV7Id`. The constants are made when the module
 * loads and nothing here changes them afterwards. The first five also export a type of the same
 * name, derived from the constant, so that the runtime kind and the compile-time type cannot drift
 * apart. The brand repeats the name of its constant throughout, while the prefix has to be looked
 * up here, since it does not follow from the name by a fixed rule.
 */
import { definePrefixedUuidV7Id, type IdKind, type IdOf } from './define-id';

/**
 * Every kind of id that the backend issues. Prefixes are in stored data: never change or reuse one. The mark below has a
 * build leave out those that nothing uses, since each takes a moment of every start.
 */
/* @__NO_SIDE_EFFECTS__ */
function kind<Brand extends string>(brand: Brand, prefix: string, description?: string): IdKind<Brand> {
  // `Brand` is inferred as the literal passed in, so `kind('UserId', …)` yields `IdKind<'UserId'>`
  // and not `IdKind<string>`. Typing the parameter as plain `string` would give the constants
  // below one common type. A new kind should be made through this function too, because the mark
  // above covers calls to it and not direct calls to `definePrefixedUuidV7Id`.
  return definePrefixedUuidV7Id({ brand, prefix, description });
}

/**
 * One name serves twice: as a value it is the kind object, as a type it is the id that belongs to
 * that kind. TypeScript keeps values and types in separate namespaces, so a single import of
 * `UserId` brings in both, and a rename has to change both.
 */
export const UserId = kind('UserId', 'user', 'User identifier');
export type UserId = IdOf<typeof UserId>;

/**
 * `ws` is also the start of `wsrc`, the prefix of WorkspaceSourceId below. Code that tells kinds
 * apart by prefix has to compare the entire prefix: a test with `startsWith('ws')` would accept
 * both.
 */
export const WorkspaceId = kind('WorkspaceId', 'ws', 'Workspace identifier');
export type WorkspaceId = IdOf<typeof WorkspaceId>;

export const ActionCardId = kind('ActionCardId', 'actc', 'Anchor identifier of an action card');
export type ActionCardId = IdOf<typeof ActionCardId>;

export const AttachmentId = kind('AttachmentId', 'att', 'Identifier of an action-card attachment');
export type AttachmentId = IdOf<typeof AttachmentId>;

export const DeviceId = kind('DeviceId', 'dvc', 'Stable anonymous device identifier');
export type DeviceId = IdOf<typeof DeviceId>;

/**
 * From here on no type of the same name is exported. Where one is needed it can be written as
 * `IdOf<typeof ConnectionId>`, or added here in the manner of the five kinds above.
 */
export const ConnectionId = kind('ConnectionId', 'conn', 'Connection identifier');
export const WorkspaceSourceId = kind('WorkspaceSourceId', 'wsrc', 'Workspace source identifier');
export const PushSubscriptionId = kind('PushSubscriptionId', 'psub', 'Push subscription identifier');
export const TaskId = kind('TaskId', 'task', 'Task identifier');
export const TaskEventId = kind('TaskEventId', 'tev', 'Task event identifier');
export const ProjectId = kind('ProjectId', 'proj', 'Project identifier');
export const ReviewItemId = kind('ReviewItemId', 'rvi', 'Review item identifier');
export const ScheduledDispatchId = kind('ScheduledDispatchId', 'sdisp', 'Scheduled dispatch identifier');
export const AwaitedReplyId = kind('AwaitedReplyId', 'awr', 'Awaited reply identifier');
export const RefreshTokenId = kind('RefreshTokenId', 'rt', 'Refresh token identifier');
export const OauthTokenId = kind('OauthTokenId', 'oat', 'OAuth token identifier');
export const OrgId = kind('OrgId', 'org', 'Organisation identifier');
export const OrgMemberId = kind('OrgMemberId', 'om', 'Organisation member identifier');
/**
 * `wm` is likewise the start of `wmav` and `wmas`, which belong to the two Wma kinds further down,
 * just as `om` is the start of `omem`.
 */
export const WorkspaceMemberId = kind('WorkspaceMemberId', 'wm', 'Workspace member identifier');
export const UserDeviceId = kind('UserDeviceId', 'udv', 'User device identifier');
export const AdminId = kind('AdminId', 'adm', 'Admin identifier');
export const AdminTokenId = kind('AdminTokenId', 'atok', 'Admin token identifier');
export const PendingAdminLoginId = kind('PendingAdminLoginId', 'padl', 'Pending admin login identifier');
export const PendingAdminExchangeId = kind(
  'PendingAdminExchangeId',
  'padx',
  'Pending admin exchange identifier',
);
export const PendingAdminStepUpId = kind('PendingAdminStepUpId', 'pasu', 'Pending admin step up identifier');
export const AdminAuditEventId = kind('AdminAuditEventId', 'aae', 'Admin audit event identifier');
export const OrgMemoryId = kind('OrgMemoryId', 'omem', 'Organisation memory identifier');
export const ReferralCodeId = kind('ReferralCodeId', 'rfc', 'Referral code identifier');
export const ReferralId = kind('ReferralId', 'ref', 'Referral identifier');
export const BillingAccountId = kind('BillingAccountId', 'bacct', 'Billing account identifier');
/**
 * Ids of this kind are issued here under `ssub`. They are not the ids that Stripe gives its own
 * subscriptions, which begin with `sub_`, so one cannot stand in for the other in a query or an
 * API call.
 */
export const StripeSubscriptionId = kind('StripeSubscriptionId', 'ssub', 'Stripe subscription identifier');
export const StripeBillingEventId = kind('StripeBillingEventId', 'sbev', 'Stripe billing event identifier');
export const StripeChargeEventId = kind('StripeChargeEventId', 'scev', 'Stripe charge event identifier');
export const TokenUsageLedgerId = kind('TokenUsageLedgerId', 'tul', 'Token usage ledger identifier');
export const ModelApiCallId = kind('ModelApiCallId', 'mac', 'Model API call identifier');
export const CreditLedgerId = kind('CreditLedgerId', 'cred', 'Credit ledger identifier');
export const TokenPriceRateId = kind('TokenPriceRateId', 'tpr', 'Token price rate identifier');
// Ids of this kind were already stored under this prefix when the kind was renamed.
export const ManagedAgentTurnId = kind('ManagedAgentTurnId', 'sch', 'Managed agent turn identifier');
/**
 * The managed agent kinds share no common stem: this one has `magaenv`, others have `mask`,
 * `masp`, `mait` and `maol`, and turns have `sch`. A filter on the letters `ma` would miss the
 * turns and let in ModelApiCallId, whose prefix is `mac`.
 */
export const ManagedAgentEnvId = kind('ManagedAgentEnvId', 'magaenv', 'Managed agent environment identifier');
export const ManagedAgentSkillId = kind('ManagedAgentSkillId', 'mask', 'Managed agent skill identifier');
export const WmaVersionId = kind('WmaVersionId', 'wmav', 'Web managed agent version identifier');
export const WmaSessionId = kind('WmaSessionId', 'wmas', 'Web managed agent session identifier');
export const ManagedAgentSystemPromptId = kind(
  'ManagedAgentSystemPromptId',
  'masp',
  'Managed agent system prompt identifier',
);
export const ManagedAgentInboundTurnId = kind(
  'ManagedAgentInboundTurnId',
  'mait',
  'Managed agent inbound turn identifier',
);
export const ManagedAgentOutboundLogId = kind(
  'ManagedAgentOutboundLogId',
  'maol',
  'Managed agent outbound log identifier',
);
/**
 * This prefix and the next differ in their last letter alone, `pps` for schedules and `ppd` for
 * deliveries, so a slip of one letter names another existing kind.
 */
export const PromptScheduleId = kind('PromptScheduleId', 'pps', 'Prompt schedule identifier');
export const PromptDeliveryId = kind('PromptDeliveryId', 'ppd', 'Prompt delivery identifier');
export const UserMessageHandleId = kind('UserMessageHandleId', 'umh', 'User message handle identifier');
export const MobileLogId = kind('MobileLogId', 'mlog', 'Mobile log identifier');
export const InboundHookId = kind('InboundHookId', 'ihk', 'Inbound hook identifier');
export const InboundHookAttemptId = kind('InboundHookAttemptId', 'iha', 'Inbound hook attempt identifier');
/**
 * From here to ClassifierEvalExampleId the description is left out, so `kind` hands on
 * `description: undefined`. The Slack kinds are for ids issued here; an id that Slack itself
 * assigns, such as a channel id beginning with `C`, has a different form.
 */
export const SlackWorkspaceId = kind('SlackWorkspaceId', 'slkw');
export const SlackChannelId = kind('SlackChannelId', 'slkc');
export const SlackUserId = kind('SlackUserId', 'slku');
export const SlackFileId = kind('SlackFileId', 'slkf');
export const SlackMessageId = kind('SlackMessageId', 'slkm');
/**
 * The Slack event prefixes are `sl` and two more letters, the first of which is not `k`, while the
 * five kinds above use `slk` and one letter. Keeping `k` out of that place in a new event prefix
 * lets `startsWith('slk')` go on separating the two groups.
 */
export const SlackMessageEditEventId = kind('SlackMessageEditEventId', 'slme');
export const SlackMessageDeletionEventId = kind('SlackMessageDeletionEventId', 'slmd');
export const SlackReactionEventId = kind('SlackReactionEventId', 'slre');
export const SlackPinEventId = kind('SlackPinEventId', 'slpe');
export const SlackChannelMembershipEventId = kind('SlackChannelMembershipEventId', 'slcm');
export const SlackChannelRenameEventId = kind('SlackChannelRenameEventId', 'slcr');
export const SlackChannelArchiveEventId = kind('SlackChannelArchiveEventId', 'slca');
export const SlackChannelShareChangeEventId = kind('SlackChannelShareChangeEventId', 'slcs');
export const SlackChannelDeletionEventId = kind('SlackChannelDeletionEventId', 'slcd');
export const SlackChannelIdChangeEventId = kind('SlackChannelIdChangeEventId', 'slci');
export const SlackWorkspaceRenameEventId = kind('SlackWorkspaceRenameEventId', 'slwr');
export const SlackWorkspaceDomainChangeEventId = kind('SlackWorkspaceDomainChangeEventId', 'slwd');
export const SlackUserSnapshotEventId = kind('SlackUserSnapshotEventId', 'slus');
export const SlackFileMetadataChangeEventId = kind('SlackFileMetadataChangeEventId', 'slfm');
export const SlackFileVisibilityChangeEventId = kind('SlackFileVisibilityChangeEventId', 'slfv');
export const SlackFileShareEventId = kind('SlackFileShareEventId', 'slfs');
export const SlackFileDeletionEventId = kind('SlackFileDeletionEventId', 'slfd');
export const ReleaseAgentSessionId = kind('ReleaseAgentSessionId', 'ras');
export const ReleaseAgentOverlayItemId = kind('ReleaseAgentOverlayItemId', 'roi');
/**
 * `roi`, the prefix of overlay items, is the start of this one, so a check that looks at three
 * letters would take these events for items.
 */
export const ReleaseAgentOverlayEventId = kind('ReleaseAgentOverlayEventId', 'roie');
export const DefenderAgentSessionId = kind('DefenderAgentSessionId', 'das');
export const FlaggedFingerprintId = kind('FlaggedFingerprintId', 'ffp');
export const AccountDispositionId = kind('AccountDispositionId', 'acctdisp');
export const ClassifierConfigId = kind('ClassifierConfigId', 'ccfg');
export const ClassifierConfigActivationId = kind('ClassifierConfigActivationId', 'cca');
export const MessageClassificationId = kind('MessageClassificationId', 'msgc');
export const ClassifierEvalExampleId = kind('ClassifierEvalExampleId', 'cee');
export const ConversationSessionId = kind('ConversationSessionId', 'cvss', 'Conversation session identifier');
export const ConversationMessageId = kind('ConversationMessageId', 'cvsm', 'Conversation message identifier');
export const DesktopMigrationSkillId = kind(
  'DesktopMigrationSkillId',
  'dmsk',
  'Desktop migration skill identifier',
);
export const DesktopMigrationMemoryDocumentId = kind(
  'DesktopMigrationMemoryDocumentId',
  'dmmd',
  'Desktop migration memory document identifier',
);
export const DesktopMigrationAutomationId = kind(
  'DesktopMigrationAutomationId',
  'dmau',
  'Desktop migration automation identifier',
);
