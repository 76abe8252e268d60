import type { DialogFailure, DialogLanguage, FileTask, PlaceName } from '../../dialogMessages';

export interface Texts {
  titles: Record<FileTask['kind'], string>;
  open: string;
  choose: string;
  save: string;
  upload: string;
  uploadOne(folder: string): string;
  uploadSeveral(count: number): string;
  cancel: string;
  replace: string;
  create: string;
  newFolder: string;
  parentFolder: string;
  fileName: string;
  fileType: string;
  folderIsEmpty: string;
  /** There may be files, which aren't listed. */
  hasNoFolders: string;
  places: Record<PlaceName, string>;
  failures: Record<DialogFailure, string>;
  replaceQuestion(name: string): string;
  replaceDetail: string;
}

export const texts: Record<DialogLanguage, Texts> = {
  'zh-CN': {
    titles: {
      file: '选择文件',
      files: '选择文件',
      foldersToUpload: '选择要上传的文件夹',
      folderToSaveIn: '选择保存位置',
      save: '另存为',
    },
    open: '打开',
    choose: '选择',
    save: '保存',
    upload: '上传',
    uploadOne: folder => `上传「${folder}」`,
    uploadSeveral: count => `上传 ${count} 个文件夹`,
    cancel: '取消',
    replace: '替换',
    create: '创建',
    newFolder: '新建文件夹',
    parentFolder: '上一级文件夹',
    fileName: '文件名',
    fileType: '文件类型',
    folderIsEmpty: '这里没有文件',
    hasNoFolders: '这里没有其他文件夹',
    places: {
      home: '主目录',
      desktop: '桌面',
      documents: '文档',
      downloads: '下载',
      pictures: '图片',
      computer: '计算机',
    },
    failures: {
      missing: '文件夹不存在',
      denied: '没有访问权限',
      exists: '名称已存在',
      other: '操作失败，请重试',
    },
    replaceQuestion: name => `“${name}”已存在，要替换它吗？`,
    replaceDetail: '替换后，原有内容无法恢复。',
  },
  'en-US': {
    titles: {
      file: 'Choose a file',
      files: 'Choose files',
      foldersToUpload: 'Choose the folder to upload',
      folderToSaveIn: 'Choose where to save',
      save: 'Save as',
    },
    open: 'Open',
    choose: 'Choose',
    save: 'Save',
    upload: 'Upload',
    uploadOne: folder => `Upload “${folder}”`,
    uploadSeveral: count => `Upload ${count} folders`,
    cancel: 'Cancel',
    replace: 'Replace',
    create: 'Create',
    newFolder: 'New folder',
    parentFolder: 'Parent folder',
    fileName: 'File name',
    fileType: 'File type',
    folderIsEmpty: 'No files here',
    hasNoFolders: 'No further folders here',
    places: {
      home: 'Home',
      desktop: 'Desktop',
      documents: 'Documents',
      downloads: 'Downloads',
      pictures: 'Pictures',
      computer: 'Computer',
    },
    failures: {
      missing: 'This folder does not exist',
      denied: 'You have no access',
      exists: 'This name is taken',
      other: 'That did not work. Please try again',
    },
    replaceQuestion: name => `“${name}” already exists. Do you want to replace it?`,
    replaceDetail: 'Its content will be lost for good.',
  },
};
