// The name of every preference and secret that the interface stores on the device. Stored names
// never change: data written by earlier versions is found only under them.

export const STORAGE_KEYS = {
  AUTH_TOKEN: 'auth_token',
  REFRESH_TOKEN: 'refresh_token',
  USER_ID: 'user_id',
  USER_EMAIL: 'user_email',
  PRACTITIONER_ROLE_ID: 'practitioner_role_id',
  ORGANIZATION_ID: 'organization_id',
  DATABASE_KEY: 'database_key',
  DB_AT_REST_KEY: 'db_at_rest_key',
  BIOMETRIC_ENABLED: 'biometric_enabled',
  BIOMETRIC_CLEAR_OWED: 'biometric_clear_owed',
  DEVICE_GATE_WIPED: 'device_gate_wiped',
  INSTALLATION_ID: 'installation_id',
  DEVICE_FRESH_INSTALL: 'device_fresh_install',
  DEVICE_JOBS_COMPLETED: 'device_jobs_completed',
  LAST_SYNC_TIMESTAMP: 'last_sync_timestamp',
  LAST_ODATA_PULL_TIMESTAMP: 'last_odata_pull_timestamp',
  SYNC_SCHEMA_VERSION: 'sync_schema_version',
  ENVIRONMENT: 'environment',
  BREVAN_API_ENVIRONMENT: 'brevan_api_environment',
  ACTIVE_ACCOUNT_KEY: 'active_account_key',
  SUPPORT_ACTIVE_ACCOUNT_KEY: 'support_active_account_key',
  SUPPORT_PRIOR_STATE: 'support_prior_state',
  SUPPORT_ENDED_RESIDUE: 'support_ended_residue',
  SUPPORT_IDENTITIES: 'support_identities',
  AUTH0_CREDENTIALS: 'auth0_credentials',
  PARKED_PENDING: 'pending_at_park',
  DROPPED_CLINICAL_DATA_NOTICE: 'dropped_clinical_data_notice_v1',
  PENDING_FULL_REPULL_TABLES: 'pending_full_repull_tables_v1',
  OWED_WIPE_CLEANUP: 'owed_wipe_cleanup_v1',
  BIOMETRIC_OWNER: 'biometric_owner_v1',
  OLD_COPY_SEND_OWED: 'old_copy_send_owed_v1',
  BIOMETRIC_ACCOUNT: 'biometric_account_v1',
  BIOMETRIC_ENROLMENT: 'biometric_enrolment_v1',
  PENDING_FULL_REPULL_BACKOFF: 'pending_full_repull_backoff_v1',
  SEEN_SCOPE_REVISIONS: 'seen_scope_revisions_v1',
  BUILD_SKIPPED_TABLES: 'build_skipped_tables_v1',
  PULL_CONNECTION_FAULT_STREAKS: 'pull_connection_fault_streaks_v1',
  CLIENT_BUILD_UNFINISHED: 'client_build_unfinished_v1',
  DEVICE_PIN_HASH: 'device_pin_hash',
  DISCOVERED_ENV: 'discovered_env',
  DISCOVERED_ENVS_LIST: 'discovered_envs_list',
  DISCOVERED_ENVS_FULL: 'discovered_envs_full',
  HIDDEN_ACCOUNTS: 'hidden_accounts',
  DEVICE_SECURITY_METHOD: 'device_security_method',
  HAS_COMPLETED_INITIAL_SYNC: 'has_completed_initial_sync',
  REMOVED_ACCESS_NOTICES: 'removed_access_notices',
  LAST_SIGNED_IN_IDENTITY: 'last_signed_in_identity',
  FROZEN_ACCOUNTS: 'access_revoked_frozen_accounts',
  REMOVED_ACCOUNTS: 'remote_wipe_removed_accounts',
  NOTE_DRAFT_OWNERS_CHECKED: 'note_draft_owners_checked',
  STRANDED_CONFIG_REPAIR_ENROLLED: 'stranded_config_repair_enrolled_v1',
  LAST_PULL_INCOMPLETE_TABLES: 'last_pull_incomplete_tables',
  PULL_PROGRESS: 'pull_progress_v1',
  LEGACY_DB_OWNER: 'legacy_db_owner',
  INITIAL_SYNC_LEFTOVER_CLEARED: 'initial_sync_leftover_cleared',
  LEGACY_SESSION_MIGRATED: 'legacy_session_migrated',
  APP_VERSION: 'app_version',
  FEATURE_FLAGS: 'feature_flags',
  FEATURE_FLAG_OVERRIDES: 'feature_flag_overrides',
  FEATURE_FLAG_PERSON_OVERRIDES: 'feature_flag_person_overrides',
  FEATURE_FLAG_SHARE_WITH_OTHER_ACCOUNTS: 'feature_flag_share_with_other_accounts',
  FEATURE_FLAG_SHARED_BY: 'feature_flag_shared_by',
  FEATURE_FLAG_SERVER_VALUES: 'feature_flag_server_values',
  FEATURE_FLAG_SERVER_DETAILS: 'feature_flag_server_details',
  UPDATE_PROMPT_DISMISSAL: 'update_prompt_dismissal',
  SESSION_NOTE_DRAFT_PREFIX: 'session_note_draft_',
  SESSION_NOTE_DRAFT_REGISTRY: 'session_note_draft_registry',
  INITIAL_SYNC_CONTINUATION_URI: 'initial_sync_continuation_uri',
  INITIAL_SYNC_REQUEST_ID: 'initial_sync_request_id',
  BACKDATED_SYNC_CHECKPOINT: 'backdated_sync_checkpoint',
  HISTORICAL_SYNC_FLOOR: 'historical_sync_floor',
  INITIAL_SYNC_CONTINUATION_META: 'initial_sync_continuation_meta',
  PIN_VALUE: 'pin_value',
  DATABASE_KEY_SPLIT: 'database_key_split',
  DATABASE_KEY_WHOLE: 'database_key_whole',
  DISPLACED_DATABASE_KEY: 'displaced_database_key',
  DISPLACED_DATABASE_KEY_RETIRED: 'displaced_database_key_retired',
  HAS_PIN: 'has_pin',
  SESSIONS_VIEW_MODE: 'sessions_view_mode',
  DESKTOP_RAIL_COLLAPSED: 'desktop_rail_collapsed',
  SESSIONS_MONTH_BODY: 'sessions_month_body',
  SESSIONS_BILLABLE_CARD_EXPANDED: 'sessions_billable_card_expanded',
  APPEARANCE: 'appearance',
} as const;

/**
 * The union of the stored names, not of the property names: 'pending_at_park' belongs to it,
 * 'PARKED_PENDING' does not. It follows the object by itself when an entry is added, but only
 * while `as const` keeps the values literal; without that it would widen to string and accept a
 * misspelt name. Names composed with a suffix, such as 'database_key_north', are outside the
 * union, which is why the functions below return plain strings.
 */
export type StorageKey = (typeof STORAGE_KEYS)[keyof typeof STORAGE_KEYS];

/**
 * The preferences that exist once per account, each stored as the key, "_" and the account key.
 * They are removed together when an account's local state is cleared.
 */
export const ENV_SCOPED_PREF_KEY_BASES = [
  STORAGE_KEYS.HAS_COMPLETED_INITIAL_SYNC,
  STORAGE_KEYS.LAST_SYNC_TIMESTAMP,
  STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP,
  STORAGE_KEYS.LAST_PULL_INCOMPLETE_TABLES,
  STORAGE_KEYS.PULL_PROGRESS,
  STORAGE_KEYS.SYNC_SCHEMA_VERSION,
  STORAGE_KEYS.INITIAL_SYNC_CONTINUATION_URI,
  STORAGE_KEYS.INITIAL_SYNC_REQUEST_ID,
  STORAGE_KEYS.INITIAL_SYNC_CONTINUATION_META,
  STORAGE_KEYS.BACKDATED_SYNC_CHECKPOINT,
  STORAGE_KEYS.HISTORICAL_SYNC_FLOOR,
  STORAGE_KEYS.FEATURE_FLAG_SERVER_VALUES,
  STORAGE_KEYS.FEATURE_FLAG_SERVER_DETAILS,
  STORAGE_KEYS.PARKED_PENDING,
  STORAGE_KEYS.DROPPED_CLINICAL_DATA_NOTICE,
  STORAGE_KEYS.PENDING_FULL_REPULL_TABLES,
  STORAGE_KEYS.PENDING_FULL_REPULL_BACKOFF,
  STORAGE_KEYS.SEEN_SCOPE_REVISIONS,
  STORAGE_KEYS.BUILD_SKIPPED_TABLES,
  STORAGE_KEYS.PULL_CONNECTION_FAULT_STREAKS,
  STORAGE_KEYS.CLIENT_BUILD_UNFINISHED,
  STORAGE_KEYS.DISPLACED_DATABASE_KEY_RETIRED,
] as const;

// The suffix is an account key; data of older versions also carries a bare environment key.

export const dbKeyStorageKey = (suffix: string): string => `${STORAGE_KEYS.DATABASE_KEY}_${suffix}`;

/**
 * The suffix is appended unchanged, so 'production~a-b' gives 'user_id_production~a-b' and the
 * bare environment key gives 'user_id_production'. These are two separate entries: a value stored
 * under one is not found by asking for the other. An empty suffix does not lead back to the plain
 * 'user_id' either, because the underscore stays. USER_ID is not among the bases above, so code
 * that goes through that list does not reach these names.
 */
export const userIdStorageKey = (suffix: string): string => `${STORAGE_KEYS.USER_ID}_${suffix}`;

/**
 * The base of this name is also the beginning of DISPLACED_DATABASE_KEY_RETIRED, so entries must
 * be matched by their whole name: a search for everything that starts with
 * 'displaced_database_key_' would also find 'displaced_database_key_retired_north'. Keys from
 * `environmentKeyFor` and `accountKeyFor` cannot begin with 'retired_', since their slugs turn or
 * drop underscores, so for them the two functions give different names.
 */
export const displacedKeyStorageKey = (suffix: string): string =>
  `${STORAGE_KEYS.DISPLACED_DATABASE_KEY}_${suffix}`;

/**
 * Builds the name in the form that ENV_SCOPED_PREF_KEY_BASES describes: base, "_" and account key.
 * Its base is in that list, so the entry counts among the preferences removed with an account's
 * local state, whereas DISPLACED_DATABASE_KEY is not in it. A different separator here would put
 * the entry under a name that clearing by that list does not find. For 'north~a-b' the result is
 * 'displaced_database_key_retired_north~a-b'.
 */
export const displacedKeyRetiredPrefKey = (suffix: string): string =>
  `${STORAGE_KEYS.DISPLACED_DATABASE_KEY_RETIRED}_${suffix}`;
