/** Each script brings a database from its place in the list to the next one. Never change one that was released. */
export const migrations = [
  `
  CREATE TABLE accounts (
    uid INTEGER PRIMARY KEY,
    provider TEXT NOT NULL,
    root TEXT NOT NULL,
    main TEXT NOT NULL,
    -- What the user information says that isn't counted from the nodes, as JSON.
    info TEXT NOT NULL,
    change INTEGER NOT NULL DEFAULT 0,
    password_salt BLOB,
    password_hash BLOB
  );

  -- Keys and codes are kept as digests: who reads the file can't sign in with it.
  CREATE TABLE sessions (
    digest TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    expires INTEGER NOT NULL
  );
  CREATE INDEX sessions_uid ON sessions (uid);
  CREATE TABLE sign_in_codes (
    digest TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    ticket_key BLOB,
    expires INTEGER NOT NULL
  );

  CREATE TABLE config_items (
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    key TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (uid, key)
  ) WITHOUT ROWID;

  CREATE TABLE feedback (time INTEGER NOT NULL, uid INTEGER, text TEXT NOT NULL);
  CREATE TABLE secrets (name TEXT PRIMARY KEY, value BLOB NOT NULL);

  CREATE TABLE nodes (
    key TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    parent TEXT NOT NULL,
    name TEXT NOT NULL,
    is_dir INTEGER NOT NULL,
    sha TEXT,
    doc_type TEXT,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    -- Of a folder: all files below it.
    size INTEGER NOT NULL DEFAULT 0,
    file_count INTEGER NOT NULL DEFAULT 0,
    dir_count INTEGER NOT NULL DEFAULT 0,
    -- Only those directly in the folder.
    sub_dir_count INTEGER NOT NULL DEFAULT 0,
    -- The account's change that last touched the node, and the last one in which something left the folder.
    change INTEGER NOT NULL,
    left_change INTEGER NOT NULL DEFAULT 0,
    -- The deleted entry with which the node went into the recycle bin; itself for that entry.
    binned_with TEXT,
    -- Ascending, this gives the order of listings: folders first, then the newest.
    place INTEGER GENERATED ALWAYS AS (iif(is_dir, 0, 1 << 50) - modified) VIRTUAL
  );
  CREATE UNIQUE INDEX nodes_by_name ON nodes (parent, name) WHERE binned_with IS NULL;
  CREATE INDEX nodes_by_place ON nodes (parent, place, key) WHERE binned_with IS NULL;
  CREATE INDEX nodes_by_change ON nodes (parent, change) WHERE binned_with IS NULL;
  CREATE INDEX nodes_in_bin ON nodes (binned_with) WHERE binned_with IS NOT NULL;

  CREATE TABLE bin (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    recycle_key TEXT NOT NULL UNIQUE,
    node TEXT NOT NULL UNIQUE REFERENCES nodes (key),
    uid INTEGER NOT NULL,
    deleted INTEGER NOT NULL,
    expires INTEGER NOT NULL
  );
  CREATE INDEX bin_by_account ON bin (uid, id);
  `,
  `
  -- Until when the address of a content is good.
  CREATE TABLE download_links (id TEXT PRIMARY KEY, until INTEGER NOT NULL) WITHOUT ROWID;
  `,
  `
  ALTER TABLE nodes ADD COLUMN version INTEGER NOT NULL DEFAULT 1;
  CREATE INDEX nodes_by_content ON nodes (sha, uid) WHERE sha IS NOT NULL;

  CREATE TABLE upload_grants (
    check_key TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    parent TEXT NOT NULL,
    name TEXT NOT NULL,
    sha TEXT NOT NULL,
    size INTEGER NOT NULL,
    replaces INTEGER NOT NULL,
    file_id TEXT NOT NULL,
    created INTEGER NOT NULL,
    until INTEGER NOT NULL,
    slice INTEGER,
    listed TEXT
  ) WITHOUT ROWID;
  CREATE INDEX upload_grants_by_file ON upload_grants (sha, uid);
  `,
  `
  -- Which blocks of a file in the folder for blocks are there.
  CREATE TABLE kept_blocks (file TEXT, block INTEGER, PRIMARY KEY (file, block)) WITHOUT ROWID;
  `,
  `
  -- What a torrent file says, for tasks that are made of it later.
  CREATE TABLE torrents (
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    hash TEXT NOT NULL,
    content TEXT NOT NULL,
    read INTEGER NOT NULL,
    PRIMARY KEY (uid, hash)
  );

  CREATE TABLE offline_tasks (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    created INTEGER NOT NULL,
    -- A link, or the hash of a torrent with the numbers of the chosen files, as JSON.
    source TEXT NOT NULL,
    -- The chosen folder; empty for the one that the service makes itself.
    parent TEXT NOT NULL,
    name TEXT NOT NULL,
    size INTEGER NOT NULL,
    received INTEGER NOT NULL DEFAULT 0,
    -- By which a server knows whether it still has the same file.
    version TEXT NOT NULL DEFAULT '',
    state TEXT NOT NULL DEFAULT 'open',
    -- Why it failed.
    code INTEGER NOT NULL DEFAULT 0,
    message TEXT NOT NULL DEFAULT '',
    -- The file in the drive.
    file TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX offline_tasks_by_state ON offline_tasks (state, uid);
  `,
  `
  -- When the file became a favourite.
  ALTER TABLE nodes ADD COLUMN starred INTEGER;
  CREATE INDEX starred_nodes ON nodes (uid, starred) WHERE starred IS NOT NULL AND binned_with IS NULL;

  -- What stands behind the last dot of the name.
  ALTER TABLE nodes ADD COLUMN ending TEXT
    GENERATED ALWAYS AS (lower(substr(name, length(rtrim(name, replace(name, '.', ''))) + 1))) VIRTUAL;
  CREATE INDEX files_by_ending ON nodes (uid, ending) WHERE is_dir = 0 AND binned_with IS NULL;
  CREATE INDEX online_documents ON nodes (uid, doc_type) WHERE doc_type IS NOT NULL AND binned_with IS NULL;
  `,
  `
  CREATE TABLE shares (
    key TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    pwd TEXT NOT NULL,
    created INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE shared_nodes (node TEXT NOT NULL, share TEXT NOT NULL REFERENCES shares (key));
  CREATE INDEX shared_nodes_by_node ON shared_nodes (node, share);
  CREATE INDEX shared_nodes_by_share ON shared_nodes (share);
  `,
  `
  -- What was done lately. A row can stand for several pictures.
  CREATE TABLE feeds (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    -- Its local midnight, in seconds.
    day INTEGER NOT NULL,
    type TEXT NOT NULL,
    source TEXT NOT NULL,
    -- In which it was done.
    folder TEXT NOT NULL,
    kind TEXT NOT NULL,
    created INTEGER NOT NULL,
    time INTEGER NOT NULL
  );
  CREATE INDEX feeds_by_time ON feeds (uid, day, time, id);
  CREATE TABLE feed_nodes (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    feed INTEGER NOT NULL REFERENCES feeds (id) ON DELETE CASCADE,
    node TEXT NOT NULL REFERENCES nodes (key) ON DELETE CASCADE
  );
  CREATE INDEX feed_nodes_by_feed ON feed_nodes (feed, id);
  CREATE INDEX feed_nodes_by_node ON feed_nodes (node);

  ALTER TABLE upload_grants ADD COLUMN source TEXT NOT NULL DEFAULT 'pc';
  `,
  `
  ALTER TABLE shares ADD COLUMN name TEXT NOT NULL DEFAULT '';
  -- 0 for never.
  ALTER TABLE shares ADD COLUMN expires INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE shares ADD COLUMN ended INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE shares ADD COLUMN is_invitation INTEGER NOT NULL DEFAULT 0;
  -- Goes up with each change of the code.
  ALTER TABLE shares ADD COLUMN edition INTEGER NOT NULL DEFAULT 1;
  ALTER TABLE shares ADD COLUMN views INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE shares ADD COLUMN downloads INTEGER NOT NULL DEFAULT 0;
  UPDATE shares SET name =
    coalesce((SELECT nodes.name FROM shared_nodes JOIN nodes ON nodes.key = node WHERE share = shares.key), '');
  CREATE INDEX shares_by_account ON shares (uid, created) WHERE NOT ended;
  -- Who has shown that they know the code of that edition.
  CREATE TABLE opened_shares (
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    share TEXT NOT NULL REFERENCES shares (key),
    edition INTEGER NOT NULL,
    PRIMARY KEY (uid, share)
  ) WITHOUT ROWID;

  -- Links through which others send files into a folder.
  CREATE TABLE inboxes (
    key TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    folder TEXT NOT NULL,
    expires INTEGER NOT NULL DEFAULT 0,
    ended INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  -- The one that leads into the folder now.
  ALTER TABLE nodes ADD COLUMN inbox TEXT;
  `,
  `
  -- Folders that several accounts use together. Many have the same name, which no two folders beside each other may.
  CREATE TABLE share_groups (key TEXT PRIMARY KEY, name TEXT NOT NULL, touched_by INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE group_members (
    share_group TEXT NOT NULL REFERENCES share_groups (key) ON DELETE CASCADE,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    joined INTEGER NOT NULL,
    UNIQUE (share_group, uid)
  );
  CREATE INDEX group_members_by_account ON group_members (uid, share_group);

  -- The group in which the node lies, and who has put it there. The node's account is the group's owner.
  ALTER TABLE nodes ADD COLUMN share_group TEXT;
  ALTER TABLE nodes ADD COLUMN added_by INTEGER;
  -- The libraries of an account go by this, and a group's files are in none of them.
  DROP INDEX files_by_ending;
  ALTER TABLE nodes DROP COLUMN ending;
  ALTER TABLE nodes ADD COLUMN ending TEXT GENERATED ALWAYS AS (
    iif(share_group IS NULL, lower(substr(name, length(rtrim(name, replace(name, '.', ''))) + 1)), NULL)
  ) VIRTUAL;
  CREATE INDEX files_by_ending ON nodes (uid, ending) WHERE is_dir = 0 AND binned_with IS NULL;
  `,
  `
  -- What the photo library holds.
  CREATE TABLE photo_endings (ending TEXT PRIMARY KEY, is_video INTEGER NOT NULL) WITHOUT ROWID;
  INSERT INTO photo_endings VALUES
    ('jpg', 0), ('jpeg', 0), ('png', 0), ('gif', 0), ('webp', 0), ('bmp', 0), ('svg', 0), ('heic', 0), ('heif', 0),
    ('ico', 0), ('tif', 0), ('tiff', 0),
    ('mp4', 1), ('mov', 1), ('avi', 1), ('mkv', 1), ('wmv', 1), ('flv', 1), ('m4v', 1);

  -- What the contents themselves say; absent until somebody has looked. Without a date, taken is 0.
  CREATE TABLE pictures (
    sha TEXT PRIMARY KEY,
    width INTEGER,
    height INTEGER,
    taken INTEGER NOT NULL
  ) WITHOUT ROWID;

  -- 0 is the album of all that are in no other.
  ALTER TABLE nodes ADD COLUMN album INTEGER NOT NULL DEFAULT 0;
  -- When a photo was taken: 0 if nobody knows, null until somebody has looked.
  ALTER TABLE nodes ADD COLUMN taken INTEGER;
  -- Ascending, this gives the order of the library; null outside it. The triggers keep it right.
  ALTER TABLE nodes ADD COLUMN photo_place INTEGER;
  CREATE TRIGGER photo_added AFTER INSERT ON nodes
  WHEN NOT NEW.is_dir AND NEW.doc_type IS NULL AND NEW.ending IN (SELECT ending FROM photo_endings)
  BEGIN
    UPDATE nodes SET photo_place = -coalesce(nullif(taken, 0), created) WHERE key = NEW.key;
  END;
  CREATE TRIGGER photo_changed AFTER UPDATE OF name, taken, binned_with ON nodes
  WHEN NOT NEW.is_dir AND NEW.doc_type IS NULL
  BEGIN
    UPDATE nodes SET photo_place = iif(
      binned_with IS NULL AND ending IN (SELECT ending FROM photo_endings),
      -coalesce(nullif(taken, 0), created),
      NULL
    ) WHERE key = NEW.key;
  END;
  UPDATE nodes SET taken = NULL WHERE ending IN (SELECT ending FROM photo_endings);
  CREATE INDEX photos ON nodes (uid, photo_place, key) WHERE photo_place IS NOT NULL;
  CREATE INDEX photos_by_album ON nodes (uid, album, photo_place, key) WHERE photo_place IS NOT NULL;
  CREATE INDEX unread_photos ON nodes (sha) WHERE taken IS NULL AND photo_place IS NOT NULL;

  CREATE TABLE albums (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    name TEXT NOT NULL,
    UNIQUE (uid, name)
  );
  -- Chosen photos; they count while they are in the album.
  CREATE TABLE album_covers (
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    album INTEGER NOT NULL,
    node TEXT NOT NULL REFERENCES nodes (key) ON DELETE CASCADE,
    PRIMARY KEY (uid, album)
  ) WITHOUT ROWID;
  CREATE INDEX album_covers_by_node ON album_covers (node);
  `,
  `
  -- Codes that a share has had before its present one.
  CREATE TABLE former_codes (
    share TEXT NOT NULL REFERENCES shares (key),
    pwd TEXT NOT NULL,
    PRIMARY KEY (share, pwd)
  ) WITHOUT ROWID;
  `,
  `
  -- Pictures have new addresses. Clients learn them when they list the folders anew.
  UPDATE accounts SET change = change + 1;
  UPDATE nodes SET left_change = (SELECT change FROM accounts WHERE accounts.uid = nodes.uid) WHERE is_dir;
  `,
  `
  -- Those without an account are everybody's, and nobody changes them. A note whose group is gone falls into the first.
  CREATE TABLE note_groups (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uid INTEGER REFERENCES accounts (uid),
    name TEXT NOT NULL,
    created INTEGER NOT NULL DEFAULT 0,
    modified INTEGER NOT NULL DEFAULT 0,
    UNIQUE (uid, name)
  );
  INSERT INTO note_groups (name) VALUES ('未分组'), ('名片夹'), ('收藏文章');

  CREATE TABLE notes (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    group_id INTEGER NOT NULL DEFAULT 1 REFERENCES note_groups (id) ON DELETE SET DEFAULT,
    type INTEGER NOT NULL,
    title TEXT NOT NULL,
    created INTEGER NOT NULL,
    modified INTEGER NOT NULL,
    -- Counts its changes.
    version INTEGER NOT NULL DEFAULT 1,
    -- Both only while it is among the deleted ones.
    deleted INTEGER,
    expires INTEGER,
    -- Of the body: its MD5, its first picture's digest or nothing, and its words. The body comes last, so that lists
    -- don't read it.
    md5 TEXT NOT NULL,
    picture TEXT NOT NULL,
    text TEXT NOT NULL,
    body TEXT NOT NULL
  );
  CREATE INDEX notes_by_time ON notes (uid, modified) WHERE deleted IS NULL;
  CREATE INDEX deleted_notes ON notes (uid, deleted) WHERE deleted IS NOT NULL;
  CREATE INDEX notes_by_group ON notes (group_id);
  `,
  `
  -- A row that is about a note has no files.
  ALTER TABLE feeds ADD COLUMN note TEXT REFERENCES notes (id) ON DELETE CASCADE;
  CREATE INDEX feeds_by_note ON feeds (note) WHERE note IS NOT NULL;
  CREATE TABLE shared_notes (
    share TEXT NOT NULL REFERENCES shares (key),
    note TEXT NOT NULL REFERENCES notes (id) ON DELETE CASCADE
  );
  CREATE INDEX shared_notes_by_share ON shared_notes (share);
  CREATE INDEX shared_notes_by_note ON shared_notes (note);
  `,
  `
  -- A folder of its own in each account, for files that open with a second password.
  CREATE TABLE safe_boxes (
    uid INTEGER PRIMARY KEY REFERENCES accounts (uid),
    root TEXT NOT NULL,
    main TEXT NOT NULL,
    password_salt BLOB NOT NULL,
    password_hash BLOB NOT NULL,
    -- To which codes may go when the password is forgotten.
    phone TEXT,
    mail TEXT
  );
  CREATE TABLE safe_answers (
    uid INTEGER NOT NULL REFERENCES safe_boxes (uid),
    step INTEGER NOT NULL,
    question INTEGER NOT NULL,
    salt BLOB NOT NULL,
    hash BLOB NOT NULL,
    PRIMARY KEY (uid, step)
  ) WITHOUT ROWID;

  -- Boxes that are open, each for one session, and the digests of the tokens that say so.
  CREATE TABLE unlocks (
    id TEXT PRIMARY KEY,
    uid INTEGER NOT NULL REFERENCES safe_boxes (uid),
    session TEXT NOT NULL REFERENCES sessions (digest) ON DELETE CASCADE,
    used INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX unlocks_by_session ON unlocks (session);
  CREATE TABLE safe_tokens (
    digest TEXT PRIMARY KEY,
    unlock TEXT NOT NULL REFERENCES unlocks (id) ON DELETE CASCADE,
    created INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX safe_tokens_by_unlock ON safe_tokens (unlock);

  -- What counts against the limit of a secret.
  CREATE TABLE tries (uid INTEGER NOT NULL REFERENCES accounts (uid), secret TEXT NOT NULL, time INTEGER NOT NULL);
  CREATE INDEX tries_by_secret ON tries (uid, secret, time);

  ALTER TABLE nodes ADD COLUMN in_safe_box INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE upload_grants ADD COLUMN in_safe_box INTEGER NOT NULL DEFAULT 0;

  -- The libraries of an account go by this, and what lies in the box is in none of them.
  DROP TRIGGER photo_added;
  DROP TRIGGER photo_changed;
  DROP INDEX files_by_ending;
  ALTER TABLE nodes DROP COLUMN ending;
  ALTER TABLE nodes ADD COLUMN ending TEXT GENERATED ALWAYS AS (
    iif(
      share_group IS NULL AND NOT in_safe_box,
      lower(substr(name, length(rtrim(name, replace(name, '.', ''))) + 1)),
      NULL
    )
  ) VIRTUAL;
  CREATE INDEX files_by_ending ON nodes (uid, ending) WHERE is_dir = 0 AND binned_with IS NULL;
  CREATE TRIGGER photo_added AFTER INSERT ON nodes
  WHEN NOT NEW.is_dir AND NEW.doc_type IS NULL AND NEW.ending IN (SELECT ending FROM photo_endings)
  BEGIN
    UPDATE nodes SET photo_place = -coalesce(nullif(taken, 0), created) WHERE key = NEW.key;
  END;
  CREATE TRIGGER photo_changed AFTER UPDATE OF name, taken, binned_with, in_safe_box ON nodes
  WHEN NOT NEW.is_dir AND NEW.doc_type IS NULL
  BEGIN
    UPDATE nodes SET photo_place = iif(
      binned_with IS NULL AND ending IN (SELECT ending FROM photo_endings),
      -coalesce(nullif(taken, 0), created),
      NULL
    ) WHERE key = NEW.key;
  END;
  `,
  `
  -- Contents that have lost a file. They stay as long as another file has them, or a download address of one that is
  -- still there in a newer version.
  CREATE TABLE left_contents (sha TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TRIGGER file_gone AFTER DELETE ON nodes WHEN OLD.sha IS NOT NULL
  BEGIN
    INSERT OR IGNORE INTO left_contents VALUES (OLD.sha);
  END;
  CREATE TRIGGER content_replaced AFTER UPDATE OF sha ON nodes WHEN OLD.sha IS NOT NEW.sha AND OLD.sha IS NOT NULL
  BEGIN
    INSERT OR IGNORE INTO left_contents VALUES (OLD.sha);
  END;
  ALTER TABLE download_links ADD COLUMN file TEXT;
  ALTER TABLE download_links ADD COLUMN sha TEXT;
  `,
  `
  -- By which the row is found that stands for what was done beside it.
  CREATE INDEX feeds_by_folder ON feeds (folder, day);
  `,
  `
  ALTER TABLE upload_grants ADD COLUMN base TEXT;
  ALTER TABLE upload_grants ADD COLUMN base_version INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE upload_grants ADD COLUMN base_time INTEGER;
  ALTER TABLE upload_grants ADD COLUMN upload TEXT;
  ALTER TABLE upload_grants ADD COLUMN turn INTEGER NOT NULL DEFAULT 0;
  ALTER TABLE nodes ADD COLUMN arrived INTEGER NOT NULL DEFAULT 0;

  -- The last turn of each upload, and the file that it has made, as it was then.
  CREATE TABLE upload_turns (
    uid INTEGER NOT NULL REFERENCES accounts (uid),
    upload TEXT NOT NULL,
    turn INTEGER NOT NULL,
    asked INTEGER NOT NULL,
    file TEXT,
    name TEXT,
    version INTEGER,
    sha TEXT,
    PRIMARY KEY (uid, upload)
  ) WITHOUT ROWID;
  CREATE INDEX upload_turns_by_file ON upload_turns (file) WHERE file IS NOT NULL;

  -- In the main folder each file has a row of its own, and all would be read for the next one.
  DROP INDEX feeds_by_folder;
  CREATE INDEX feeds_by_folder ON feeds (folder, day, kind, time);
  `,
  `
  -- Up to this version, several uploads have brought the file's content: it is nobody's own.
  ALTER TABLE nodes ADD COLUMN shared_version INTEGER NOT NULL DEFAULT 0;
  DROP INDEX upload_turns_by_file;
  `,
  `
  -- What was begun to take a file's place: each upload that does so ends the others.
  CREATE INDEX replacing_uploads ON upload_grants (parent, name) WHERE replaces = 1 AND listed IS NULL;
  `,
];
