export interface Migration {
  version: number;
  description: string;
  sql: string;
}

/** Each step brings a database to its version. A database goes through it once: add another instead of changing one. */
export const MIGRATIONS: readonly Migration[] = [
  {
    version: 1,
    description: '初始化 schema：disk_items、dir_versions、sync_queue、feed_items 表',
    sql: `
      CREATE TABLE IF NOT EXISTS disk_items (
        dir_key TEXT NOT NULL,
        key TEXT NOT NULL,
        parent_key TEXT NOT NULL,
        name TEXT NOT NULL,
        is_dir INTEGER NOT NULL DEFAULT 0,
        size INTEGER NOT NULL DEFAULT 0,
        modify_time INTEGER NOT NULL DEFAULT 0,
        file_type TEXT,
        PRIMARY KEY (dir_key, key)
      );
      CREATE INDEX IF NOT EXISTS idx_disk_items_dir_key ON disk_items (dir_key);
      CREATE INDEX IF NOT EXISTS idx_disk_items_parent_key ON disk_items (parent_key);
      CREATE VIRTUAL TABLE IF NOT EXISTS disk_items_fts USING fts5 (
        name, key UNINDEXED, dir_key UNINDEXED, content = 'disk_items', content_rowid = 'rowid'
      );
      CREATE TABLE IF NOT EXISTS dir_versions (
        dir_key TEXT PRIMARY KEY,
        server_version TEXT NOT NULL DEFAULT ''
      );
      CREATE TABLE IF NOT EXISTS sync_queue (
        dir_key TEXT PRIMARY KEY,
        created_at INTEGER NOT NULL DEFAULT (strftime('%s', 'now'))
      );
      CREATE TABLE IF NOT EXISTS feed_items (
        feed_id TEXT PRIMARY KEY,
        title TEXT NOT NULL DEFAULT '',
        timestamp INTEGER NOT NULL DEFAULT 0,
        feed_type INTEGER,
        related_key TEXT,
        related_dir_key TEXT,
        server_version TEXT NOT NULL DEFAULT ''
      );
      CREATE INDEX IF NOT EXISTS idx_feed_items_timestamp ON feed_items (timestamp DESC);`,
  },
  {
    version: 2,
    description: '新增 feed_items.server_version 全局版本号表',
    sql: `
      CREATE TABLE IF NOT EXISTS feed_version (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        server_version TEXT NOT NULL DEFAULT ''
      );
      INSERT OR IGNORE INTO feed_version (id, server_version) VALUES (1, '');`,
  },
  {
    version: 3,
    description: 'M37-T6：L2 持久化缓存表（library/feed/recycle/share/shareDir/cache_meta）',
    sql: `
      CREATE TABLE IF NOT EXISTS library_items (
        view_key TEXT NOT NULL,
        file_id TEXT NOT NULL,
        filename TEXT NOT NULL,
        size INTEGER NOT NULL DEFAULT 0,
        ctime INTEGER NOT NULL DEFAULT 0,
        mtime INTEGER NOT NULL DEFAULT 0,
        pdir_key TEXT NOT NULL DEFAULT '',
        signature TEXT NOT NULL DEFAULT '',
        thumb_url TEXT DEFAULT '',
        singer TEXT DEFAULT '',
        album TEXT DEFAULT '',
        take_time INTEGER DEFAULT 0,
        valdren_docs_url TEXT DEFAULT '',
        PRIMARY KEY (view_key, file_id)
      );
      CREATE TABLE IF NOT EXISTS feed_days (
        day_id INTEGER PRIMARY KEY,
        day_server_version TEXT NOT NULL DEFAULT '',
        entries_json TEXT NOT NULL DEFAULT '[]'
      );
      CREATE TABLE IF NOT EXISTS recycle_items (
        key TEXT PRIMARY KEY,
        recycle_key TEXT NOT NULL DEFAULT '',
        name TEXT NOT NULL DEFAULT '',
        is_dir INTEGER NOT NULL DEFAULT 0,
        size INTEGER NOT NULL DEFAULT 0,
        delete_time INTEGER NOT NULL DEFAULT 0,
        expire_time INTEGER DEFAULT 0,
        thumb_url TEXT DEFAULT '',
        https_url TEXT DEFAULT '',
        src_parent_key TEXT DEFAULT ''
      );
      CREATE TABLE IF NOT EXISTS share_items (
        share_key TEXT PRIMARY KEY,
        share_name TEXT NOT NULL DEFAULT '',
        short_url TEXT NOT NULL DEFAULT '',
        raw_url TEXT NOT NULL DEFAULT '',
        view_cnt INTEGER NOT NULL DEFAULT 0,
        down_cnt INTEGER NOT NULL DEFAULT 0,
        create_time INTEGER NOT NULL DEFAULT 0,
        type INTEGER NOT NULL DEFAULT 0,
        file_count INTEGER NOT NULL DEFAULT 0,
        dir_count INTEGER NOT NULL DEFAULT 0,
        share_pwd TEXT NOT NULL DEFAULT ''
      );
      CREATE TABLE IF NOT EXISTS share_dir_items (
        dir_key TEXT PRIMARY KEY,
        dir_name TEXT NOT NULL DEFAULT '',
        dir_ctime INTEGER NOT NULL DEFAULT 0,
        dir_mtime INTEGER NOT NULL DEFAULT 0,
        pdir_key TEXT NOT NULL DEFAULT '',
        owner_uin INTEGER NOT NULL DEFAULT 0,
        owner_nickname TEXT NOT NULL DEFAULT '',
        recent_op_desc TEXT DEFAULT '',
        user_count INTEGER NOT NULL DEFAULT 0,
        members_json TEXT NOT NULL DEFAULT '[]'
      );
      CREATE TABLE IF NOT EXISTS cache_meta (
        domain TEXT NOT NULL,
        cache_key TEXT NOT NULL,
        updated_at INTEGER NOT NULL DEFAULT 0,
        cursor_json TEXT DEFAULT '',
        extra_json TEXT DEFAULT '',
        PRIMARY KEY (domain, cache_key)
      );`,
  },
  {
    version: 4,
    description: 'M47-fix：disk_items 新增 thumb_url / inbox_key 列（修复刷新后图标错误）',
    sql: `
      ALTER TABLE disk_items ADD COLUMN thumb_url TEXT DEFAULT NULL;
      ALTER TABLE disk_items ADD COLUMN inbox_key TEXT DEFAULT NULL;`,
  },
  {
    version: 5,
    description: 'M385-T5：相册快照表 album_snapshots（D49，按 uid 隔离）',
    sql: `
      CREATE TABLE IF NOT EXISTS album_snapshots (
        uid TEXT NOT NULL,
        scope TEXT NOT NULL,
        updated_at INTEGER NOT NULL DEFAULT 0,
        payload_json TEXT NOT NULL DEFAULT '{}',
        PRIMARY KEY (uid, scope)
      );`,
  },
  {
    version: 6,
    description: '按目录探测本地缩略图缓存',
    sql: `
      CREATE INDEX IF NOT EXISTS idx_disk_items_dir_with_thumbnail
        ON disk_items (dir_key) WHERE thumb_url IS NOT NULL;`,
  },
  {
    version: 7,
    description: '目录缓存分批暂存并切换可见快照',
    sql: `
      CREATE TABLE IF NOT EXISTS disk_cache_heads (
        dir_key TEXT PRIMARY KEY,
        storage_key TEXT NOT NULL UNIQUE,
        complete INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS disk_cache_retired (
        storage_key TEXT PRIMARY KEY,
        reclaim INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_disk_cache_retired_reclaim ON disk_cache_retired (reclaim);`,
  },
  {
    version: 8,
    description: '重建磁盘全文索引，移除旧版本遗留词项',
    sql: `INSERT INTO disk_items_fts (disk_items_fts) VALUES ('rebuild');`,
  },
];
