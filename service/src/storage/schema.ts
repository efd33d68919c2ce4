/** Runs at every start, so each statement must be safe to repeat. */
export const schema = `
  create table if not exists secrets (
    name text primary key,
    value text not null
  ) strict;

  create table if not exists accounts (
    id integer primary key autoincrement,
    email text not null unique collate nocase,
    username text not null,
    password_hash text,
    language text not null,
    is_email_verified integer not null
  ) strict;

  /* Accounts whose password somebody else has chosen, until they set one of their own. */
  create table if not exists temporary_passwords (
    account_id integer primary key references accounts (id),
    expires_at integer not null
  ) strict;

  create table if not exists sessions (
    id text primary key,
    account_id integer not null references accounts (id)
  ) strict;

  create table if not exists instructions (
    account_id integer primary key references accounts (id),
    text text not null
  ) strict;

  create table if not exists surveys (
    account_id integer not null references accounts (id),
    subject text not null,
    selections text not null,
    answered_at text not null
  ) strict;

  create table if not exists teams (
    id integer primary key autoincrement
  ) strict;

  create table if not exists team_members (
    account_id integer primary key references accounts (id),
    team_id integer not null references teams (id),
    role text not null
  ) strict;

  create table if not exists mails (
    id integer primary key autoincrement,
    receiver text not null,
    subject text not null,
    body text not null,
    link text not null,
    sent_at text not null
  ) strict;

  create table if not exists projects (
    id integer primary key autoincrement,
    account_id integer not null references accounts (id),
    name text not null
  ) strict;

  create table if not exists documents (
    id integer primary key autoincrement,
    account_id integer not null references accounts (id),
    md5_hash text not null,
    filename text not null,
    content_type text not null,
    status text not null default 'PENDING',
    has_rendered_pdf integer not null default 0,
    unique (account_id, md5_hash)
  ) strict;
  create index if not exists unfinished_documents on documents (id) where status = 'PROCESSING';
  create index if not exists unreadable_documents on documents (id, status) where status <> 'COMPLETED';

  /* Why a document could not be read, or what of it was left out. */
  create table if not exists document_remarks (
    document_id integer primary key references documents (id),
    remark text not null
  ) strict;

  create table if not exists project_documents (
    project_id integer not null references projects (id),
    document_id integer not null references documents (id),
    is_active integer not null default 1,
    primary key (project_id, document_id)
  ) strict, without rowid;

  /* Each version of a file that has come, in order. */
  create table if not exists file_versions (
    project_id integer not null references projects (id),
    file_path text not null,
    document_id integer not null references documents (id),
    unique (project_id, file_path, document_id)
  ) strict;
  create index if not exists versions_of_documents on file_versions (document_id);

  create table if not exists diagnostics_requests (
    account_id integer primary key references accounts (id)
  ) strict;

  create table if not exists diagnostics_uploads (
    prefix text primary key,
    account_id integer not null references accounts (id),
    kind text not null,
    files text not null,
    is_complete integer not null default 0
  ) strict;

  create table if not exists conversations (
    id integer primary key autoincrement,
    project_id integer not null references projects (id),
    title text not null default '',
    updated_at text not null
  ) strict;

  create table if not exists conversation_places (
    conversation_id integer primary key references conversations (id) on delete cascade,
    place integer not null
  ) strict;

  create table if not exists messages (
    id integer primary key autoincrement,
    conversation_id integer not null references conversations (id) on delete cascade,
    message text not null
  ) strict;
  create index if not exists messages_of_conversation on messages (conversation_id);

  create table if not exists message_feedback (
    message_id integer primary key references messages (id) on delete cascade,
    rating text,
    report text
  ) strict;

  create table if not exists tasks (
    id text primary key,
    conversation_id integer not null references conversations (id) on delete cascade,
    kind text not null,
    status text not null default 'running',
    request text not null,
    error text,
    completed_at text
  ) strict;
  create unique index if not exists one_run_per_conversation on tasks (conversation_id)
    where status in ('running', 'canceling');

  /* What runs have done on users' machines so far (see ActStore). */
  create table if not exists act_progress (
    task_id text primary key references tasks (id) on delete cascade,
    progress text not null
  ) strict, without rowid;

  create table if not exists images (
    id text primary key,
    account_id integer not null references accounts (id),
    filename text not null,
    content_type text not null
  ) strict;

  create table if not exists scheduled_jobs (
    id integer primary key autoincrement,
    account_id integer not null references accounts (id),
    project_id integer not null references projects (id),
    title text not null,
    prompt text not null,
    cron text,
    run_at text,
    timezone text not null,
    status text not null default 'active',
    next_run_at text,
    created_at text not null,
    created_via text not null,
    source_conversation_id integer references conversations (id) on delete set null
  ) strict;

  create table if not exists scheduled_runs (
    id integer primary key autoincrement,
    account_id integer not null references accounts (id),
    job_id integer not null references scheduled_jobs (id) on delete cascade,
    job_title text not null,
    trigger text not null,
    status text not null,
    scheduled_for text not null,
    task_id text,
    conversation_id integer references conversations (id) on delete set null,
    started_at text,
    finished_at text,
    seen_at text,
    attempt integer not null default 1,
    error text
  ) strict;
  create index if not exists scheduled_runs_of_account on scheduled_runs (account_id);
  create index if not exists scheduled_runs_of_job on scheduled_runs (job_id);
  create index if not exists scheduled_run_of_task on scheduled_runs (task_id);

  create table if not exists integrations (
    id integer primary key autoincrement,
    account_id integer not null references accounts (id),
    provider text not null,
    auth_type text not null,
    status text not null,
    connected_at text not null,
    workspace_name text
  ) strict;

  /* People's own accounts on database servers. */
  create table if not exists database_accounts (
    account_id integer not null references accounts (id) on delete cascade,
    server_id text not null,
    server_name text not null,
    username text not null,
    password blob not null,
    initial_database text,
    state text not null,
    verified_at text,
    databases text not null,
    primary key (account_id, server_id)
  ) strict, without rowid;

  /* What is known of the databases there: their tables, as JSON. */
  create table if not exists database_structures (
    account_id integer not null,
    server_id text not null,
    name text not null,
    tables text not null,
    read_at integer not null,
    primary key (account_id, server_id, name),
    foreign key (account_id, server_id) references database_accounts (account_id, server_id) on delete cascade
  ) strict;

  /* What tools answered, as JSON. */
  create table if not exists tool_responses (
    call_id text not null,
    piece integer not null,
    conversation_id integer not null references conversations (id) on delete cascade,
    text text not null,
    unique (call_id, piece)
  ) strict;
  create index if not exists tool_responses_of_conversation on tool_responses (conversation_id);

  create table if not exists artifacts (
    id integer primary key autoincrement,
    conversation_id integer not null references conversations (id) on delete cascade,
    task_id text not null,
    filename text not null,
    format text not null,
    size_bytes integer not null,
    version integer not null,
    earlier_root_id integer,
    preview text
  ) strict;
  create index if not exists artifacts_of_conversation on artifacts (conversation_id);

  create table if not exists canvases (
    canvas_id integer primary key autoincrement,
    conversation_id integer not null references conversations (id) on delete cascade,
    task_id text not null unique,
    title text not null,
    content text not null default '',
    revision integer not null default 0,
    current_version integer not null default 0,
    updated_at text not null
  ) strict;
  create index if not exists canvases_of_conversation on canvases (conversation_id);

  /* No block gets the id of one that is gone: a page may still hold that. */
  create table if not exists canvas_node_ids (
    canvas_id integer primary key references canvases (canvas_id) on delete cascade,
    last_id integer not null
  ) strict;

  /* Of each editor the last save that was taken: for whoever got no answer to it. */
  create table if not exists canvas_saves (
    id integer primary key autoincrement,
    canvas_id integer not null references canvases (canvas_id) on delete cascade,
    editor text not null,
    number integer not null,
    unique (canvas_id, editor) on conflict replace
  ) strict;

  /* A run that begins again after a kill changes nothing twice. */
  create table if not exists canvas_revisions (
    task_id text primary key,
    canvas_id integer not null references canvases (canvas_id) on delete cascade,
    answer text not null
  ) strict, without rowid;

  create table if not exists canvas_versions (
    canvas_id integer not null references canvases (canvas_id) on delete cascade,
    version integer not null,
    source text not null,
    title text not null,
    content text not null,
    created_at text not null,
    restored_from integer,
    primary key (canvas_id, version)
  ) strict, without rowid;
`;
