import { definePrefixedUuidV7Id, type IdKind, type IdOf } from './define-id';

function kind<Brand extends string>(brand: Brand, prefix: string, description?: string): IdKind<Brand> {
  return definePrefixedUuidV7Id({ brand, prefix, description });
}

export const UserId = kind('UserId', 'user', 'User identifier');
export type UserId = IdOf<typeof UserId>;

export const WorkspaceId = kind('WorkspaceId', 'ws', 'Workspace identifier');
export type WorkspaceId = IdOf<typeof WorkspaceId>;

export const ActionCardId = kind('ActionCardId', 'actc', 'Anchor identifier of an action card');
export type ActionCardId = IdOf<typeof ActionCardId>;

export const AttachmentId = kind('AttachmentId', 'att', 'Identifier of an action-card attachment');
export type AttachmentId = IdOf<typeof AttachmentId>;

export const DeviceId = kind('DeviceId', 'dvc', 'Stable anonymous device identifier');
export type DeviceId = IdOf<typeof DeviceId>;

/** Every kind of id that the backend issues. Prefixes are in stored data: never change or reuse one. */
export const ID_KINDS = {
  UserId,
  WorkspaceId,
  ConnectionId: kind('ConnectionId', 'conn', 'Connection identifier'),
  WorkspaceSourceId: kind('WorkspaceSourceId', 'wsrc', 'Workspace source identifier'),
  PushSubscriptionId: kind('PushSubscriptionId', 'psub', 'Push subscription identifier'),
  TaskId: kind('TaskId', 'task', 'Task identifier'),
  TaskEventId: kind('TaskEventId', 'tev', 'Task event identifier'),
  ProjectId: kind('ProjectId', 'proj', 'Project identifier'),
  ReviewItemId: kind('ReviewItemId', 'rvi', 'Review item identifier'),
  ScheduledDispatchId: kind('ScheduledDispatchId', 'sdisp', 'Scheduled dispatch identifier'),
  AwaitedReplyId: kind('AwaitedReplyId', 'awr', 'Awaited reply identifier'),
  ActionCardId,
  AttachmentId,
  RefreshTokenId: kind('RefreshTokenId', 'rt', 'Refresh token identifier'),
  OauthTokenId: kind('OauthTokenId', 'oat', 'OAuth token identifier'),
  OrgId: kind('OrgId', 'org', 'Organisation identifier'),
  OrgMemberId: kind('OrgMemberId', 'om', 'Organisation member identifier'),
  WorkspaceMemberId: kind('WorkspaceMemberId', 'wm', 'Workspace member identifier'),
  DeviceId,
  UserDeviceId: kind('UserDeviceId', 'udv', 'User device identifier'),
  AdminId: kind('AdminId', 'adm', 'Admin identifier'),
  AdminTokenId: kind('AdminTokenId', 'atok', 'Admin token identifier'),
  PendingAdminLoginId: kind('PendingAdminLoginId', 'padl', 'Pending admin login identifier'),
  PendingAdminExchangeId: kind('PendingAdminExchangeId', 'padx', 'Pending admin exchange identifier'),
  PendingAdminStepUpId: kind('PendingAdminStepUpId', 'pasu', 'Pending admin step up identifier'),
  AdminAuditEventId: kind('AdminAuditEventId', 'aae', 'Admin audit event identifier'),
  OrgMemoryId: kind('OrgMemoryId', 'omem', 'Organisation memory identifier'),
  ReferralCodeId: kind('ReferralCodeId', 'rfc', 'Referral code identifier'),
  ReferralId: kind('ReferralId', 'ref', 'Referral identifier'),
  BillingAccountId: kind('BillingAccountId', 'bacct', 'Billing account identifier'),
  StripeSubscriptionId: kind('StripeSubscriptionId', 'ssub', 'Stripe subscription identifier'),
  StripeBillingEventId: kind('StripeBillingEventId', 'sbev', 'Stripe billing event identifier'),
  StripeChargeEventId: kind('StripeChargeEventId', 'scev', 'Stripe charge event identifier'),
  TokenUsageLedgerId: kind('TokenUsageLedgerId', 'tul', 'Token usage ledger identifier'),
  ModelApiCallId: kind('ModelApiCallId', 'mac', 'Model API call identifier'),
  CreditLedgerId: kind('CreditLedgerId', 'cred', 'Credit ledger identifier'),
  TokenPriceRateId: kind('TokenPriceRateId', 'tpr', 'Token price rate identifier'),
  // Ids of this kind were already stored under this prefix when the kind was renamed.
  ManagedAgentTurnId: kind('ManagedAgentTurnId', 'sch', 'Managed agent turn identifier'),
  ManagedAgentEnvId: kind('ManagedAgentEnvId', 'magaenv', 'Managed agent environment identifier'),
  ManagedAgentSkillId: kind('ManagedAgentSkillId', 'mask', 'Managed agent skill identifier'),
  WmaVersionId: kind('WmaVersionId', 'wmav', 'Web managed agent version identifier'),
  WmaSessionId: kind('WmaSessionId', 'wmas', 'Web managed agent session identifier'),
  ManagedAgentSystemPromptId: kind(
    'ManagedAgentSystemPromptId',
    'masp',
    'Managed agent system prompt identifier',
  ),
  ManagedAgentInboundTurnId: kind(
    'ManagedAgentInboundTurnId',
    'mait',
    'Managed agent inbound turn identifier',
  ),
  ManagedAgentOutboundLogId: kind(
    'ManagedAgentOutboundLogId',
    'maol',
    'Managed agent outbound log identifier',
  ),
  PromptScheduleId: kind('PromptScheduleId', 'pps', 'Prompt schedule identifier'),
  PromptDeliveryId: kind('PromptDeliveryId', 'ppd', 'Prompt delivery identifier'),
  UserMessageHandleId: kind('UserMessageHandleId', 'umh', 'User message handle identifier'),
  MobileLogId: kind('MobileLogId', 'mlog', 'Mobile log identifier'),
  InboundHookId: kind('InboundHookId', 'ihk', 'Inbound hook identifier'),
  InboundHookAttemptId: kind('InboundHookAttemptId', 'iha', 'Inbound hook attempt identifier'),
  SlackWorkspaceId: kind('SlackWorkspaceId', 'slkw'),
  SlackChannelId: kind('SlackChannelId', 'slkc'),
  SlackUserId: kind('SlackUserId', 'slku'),
  SlackFileId: kind('SlackFileId', 'slkf'),
  SlackMessageId: kind('SlackMessageId', 'slkm'),
  SlackMessageEditEventId: kind('SlackMessageEditEventId', 'slme'),
  SlackMessageDeletionEventId: kind('SlackMessageDeletionEventId', 'slmd'),
  SlackReactionEventId: kind('SlackReactionEventId', 'slre'),
  SlackPinEventId: kind('SlackPinEventId', 'slpe'),
  SlackChannelMembershipEventId: kind('SlackChannelMembershipEventId', 'slcm'),
  SlackChannelRenameEventId: kind('SlackChannelRenameEventId', 'slcr'),
  SlackChannelArchiveEventId: kind('SlackChannelArchiveEventId', 'slca'),
  SlackChannelShareChangeEventId: kind('SlackChannelShareChangeEventId', 'slcs'),
  SlackChannelDeletionEventId: kind('SlackChannelDeletionEventId', 'slcd'),
  SlackChannelIdChangeEventId: kind('SlackChannelIdChangeEventId', 'slci'),
  SlackWorkspaceRenameEventId: kind('SlackWorkspaceRenameEventId', 'slwr'),
  SlackWorkspaceDomainChangeEventId: kind('SlackWorkspaceDomainChangeEventId', 'slwd'),
  SlackUserSnapshotEventId: kind('SlackUserSnapshotEventId', 'slus'),
  SlackFileMetadataChangeEventId: kind('SlackFileMetadataChangeEventId', 'slfm'),
  SlackFileVisibilityChangeEventId: kind('SlackFileVisibilityChangeEventId', 'slfv'),
  SlackFileShareEventId: kind('SlackFileShareEventId', 'slfs'),
  SlackFileDeletionEventId: kind('SlackFileDeletionEventId', 'slfd'),
  ReleaseAgentSessionId: kind('ReleaseAgentSessionId', 'ras'),
  ReleaseAgentOverlayItemId: kind('ReleaseAgentOverlayItemId', 'roi'),
  ReleaseAgentOverlayEventId: kind('ReleaseAgentOverlayEventId', 'roie'),
  DefenderAgentSessionId: kind('DefenderAgentSessionId', 'das'),
  FlaggedFingerprintId: kind('FlaggedFingerprintId', 'ffp'),
  AccountDispositionId: kind('AccountDispositionId', 'acctdisp'),
  ClassifierConfigId: kind('ClassifierConfigId', 'ccfg'),
  ClassifierConfigActivationId: kind('ClassifierConfigActivationId', 'cca'),
  MessageClassificationId: kind('MessageClassificationId', 'msgc'),
  ClassifierEvalExampleId: kind('ClassifierEvalExampleId', 'cee'),
  ConversationSessionId: kind('ConversationSessionId', 'cvss', 'Conversation session identifier'),
  ConversationMessageId: kind('ConversationMessageId', 'cvsm', 'Conversation message identifier'),
  DesktopMigrationSkillId: kind('DesktopMigrationSkillId', 'dmsk', 'Desktop migration skill identifier'),
  DesktopMigrationMemoryDocumentId: kind(
    'DesktopMigrationMemoryDocumentId',
    'dmmd',
    'Desktop migration memory document identifier',
  ),
  DesktopMigrationAutomationId: kind(
    'DesktopMigrationAutomationId',
    'dmau',
    'Desktop migration automation identifier',
  ),
} as const;
