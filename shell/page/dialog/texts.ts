import type { DialogFailure, DialogLanguage, PlaceName } from '../../dialogMessages';

export interface Texts {
  open: string;
  choose: string;
  save: string;
  cancel: string;
  replace: string;
  create: string;
  newFolder: string;
  parentFolder: string;
  fileName: string;
  fileType: string;
  folderIsEmpty: string;
  places: Record<PlaceName, string>;
  failures: Record<DialogFailure, string>;
  replaceQuestion(name: string): string;
  replaceDetail: string;
}

export const texts: Record<DialogLanguage, Texts> = {
  'zh-CN': {
    open: '打开',
    choose: '选择',
    save: '保存',
    cancel: '取消',
    replace: '替换',
    create: '创建',
    newFolder: '新建文件夹',
    parentFolder: '上一级文件夹',
    fileName: '文件名',
    fileType: '文件类型',
    folderIsEmpty: '这里没有文件',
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
    open: 'Open',
    choose: 'Choose',
    save: 'Save',
    cancel: 'Cancel',
    replace: 'Replace',
    create: 'Create',
    newFolder: 'New folder',
    parentFolder: 'Parent folder',
    fileName: 'File name',
    fileType: 'File type',
    folderIsEmpty: 'No files here',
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
