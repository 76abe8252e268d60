/** What people can do when the system refuses a file or folder that is downloaded; nothing for other codes. */
export function localFailureText(code = '') {
  switch (code.trim().toUpperCase()) {
    case 'ENOSPC':
    case 'SQLITE_FULL':
      return '磁盘空间不足，请清理空间后重试';
    case 'EEXIST':
    case 'ENOTDIR':
      return '保存位置已有同名文件，请移走或重命名该文件后重试';
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return '无法写入保存目录，请检查权限或更换保存目录';
    default:
      return undefined;
  }
}
